import type { Database, Statement } from 'better-sqlite3-multiple-ciphers';

export type Connection = Database;

/** An open database, with what is worked out only once for each opening. */
export interface Store {
  readonly connection: Connection;
  /** The statement with this text, prepared at its first use. */
  statement<Row = unknown>(sql: string): Statement<unknown[], Row>;
  columnsOf(table: string): ReadonlySet<string>;
  /** The absolute path when the text names a file of the data folders. */
  readonly esDeLosDatos: DataFileTest;
}

export type DataFileTest = (text: unknown) => string | null;

/** The pages' own statements come in many lengths, so the ones used last are kept. */
const MAX_PREPARED_STATEMENTS = 200;

export function createStore(connection: Connection, esDeLosDatos: DataFileTest): Store {
  const statements = new Map<string, Statement<unknown[]>>();
  const columns = new Map<string, ReadonlySet<string>>();

  return {
    connection,
    esDeLosDatos,

    statement<Row>(sql: string) {
      const statement = statements.get(sql) ?? connection.prepare(sql);
      statements.delete(sql);
      statements.set(sql, statement);
      const [oldest] = statements.keys();
      if (statements.size > MAX_PREPARED_STATEMENTS && oldest !== undefined) {
        statements.delete(oldest);
      }
      return statement as Statement<unknown[], Row>;
    },

    columnsOf(table) {
      let names = columns.get(table);
      if (!names) {
        const rows = connection.prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table);
        names = new Set(rows as string[]);
        columns.set(table, names);
      }
      return names;
    },
  };
}
