import type { Store } from './store';

export type Table = 'messages' | 'conversations' | 'groups' | 'group_members';

/**
 * Stores a whole row. It takes the place of every row with the same key or another unique value,
 * and the columns that it doesn't name get their defaults.
 */
export function writeRow(store: Store, table: Table, row: object): void {
  const columns = checkColumns(store, table, Object.keys(row));
  const marks = columns.map(() => '?').join(', ');
  store
    .statement(`INSERT OR REPLACE INTO ${table} (${columns.join(', ')}) VALUES (${marks})`)
    .run(Object.values(row));
}

/** Changes only the columns that are named. */
export function updateRow(store: Store, table: Table, id: string, changes: object): void {
  const columns = checkColumns(store, table, Object.keys(changes));
  const assignments = columns.map((column) => `${column} = ?`).join(', ');
  store
    .statement(`UPDATE ${table} SET ${assignments} WHERE id = ?`)
    .run([...Object.values(changes), id]);
}

/** The keys come from a page and become part of a statement's text: only names of columns may. */
function checkColumns(store: Store, table: Table, keys: string[]): string[] {
  const columns = store.columnsOf(table);
  const unknown = keys.filter((key) => !columns.has(key));
  if (unknown.length > 0) {
    throw new Error(`Columnas no válidas para ${table}: ${unknown.join(', ')}`);
  }
  return keys;
}
