import type { Connection } from '../store';

/**
 * One change of the schema. A released one is never edited: a later change is a new migration at
 * the end of the list, so that two databases at one version always have one schema.
 */
export interface Migration {
  /** Its place in the list, from 1. */
  version: number;
  name: string;
  /** Runs in one transaction with the new version number. */
  up(connection: Connection): void;
}

/** For columns that some databases already have without the migration that brings them. */
export function addMissingColumn(
  connection: Connection,
  table: string,
  column: string,
  declaration: string,
): void {
  const isThere = connection
    .prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?')
    .get(table, column);
  if (!isThere) connection.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${declaration}`);
}
