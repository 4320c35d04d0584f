import { isDamage } from './encryptedFile';
import type { Connection } from './store';

const LARGEST_NUMBER = 2 ** 52;

/**
 * Copies all that can still be read of a damaged database, which may be a version behind. Rows that the
 * other has already stay as they are there.
 */
export function copyReadableRows(damaged: Connection, connection: Connection): void {
  const tables = connection
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'schema_version'")
    .pluck()
    .all() as string[];
  // A group's members may be there without it.
  connection.pragma('foreign_keys = OFF');
  try {
    connection.transaction(() => {
      for (const table of tables) copyTable(damaged, connection, table);
    })();
  } finally {
    connection.pragma('foreign_keys = ON');
  }
}

function copyTable(damaged: Connection, connection: Connection, table: string): void {
  const [before, now] = [damaged, connection].map(
    (one) => one.prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table) as string[],
  );
  const columns = now?.filter((name) => before?.includes(name)) ?? [];
  if (columns.length === 0) return;
  const insert = connection.prepare(
    `INSERT OR IGNORE INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`,
  );
  const rows = (which: string) =>
    damaged
      .prepare<[number], [number, ...unknown[]]>(
        `SELECT rowid, ${columns} FROM ${table} WHERE rowid ${which}`,
      )
      .raw();
  const upwards = rows('>= ? ORDER BY rowid');
  const downwards = rows('< ? ORDER BY rowid DESC');

  /** Answers where damage has ended it. */
  function copy(direction: typeof upwards, start: number): number | undefined {
    let reached = start;
    try {
      for (const [number, ...values] of direction.iterate(start)) {
        insert.run(values);
        reached = number;
      }
      return undefined;
    } catch (error) {
      if (!isDamage(error)) throw error;
      return reached;
    }
  }

  function isReadable(number: number): boolean {
    try {
      upwards.get(number);
      return true;
    } catch (error) {
      if (!isDamage(error)) throw error;
      return false;
    }
  }

  for (let start = 0; ; ) {
    const reached = copy(upwards, start);
    if (reached === undefined) return;
    // How far the damage goes can only be tried. What lies between is read from behind.
    let step = 1;
    while (!isReadable(reached + step)) {
      step *= 2;
      if (reached + step > LARGEST_NUMBER) return;
    }
    start = reached + step;
    copy(downwards, start);
  }
}
