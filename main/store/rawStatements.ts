import type { SqlValue, StatementResult, StoredRow } from '../../bridge';
import type { Store } from './store';

export function run(store: Store, sql: string, parameters?: SqlValue[]): StatementResult {
  const { changes, lastInsertRowid } = store.statement(sql).run(listed(parameters));
  return { changes, lastInsertRowid: Number(lastInsertRowid) };
}

export function get(store: Store, sql: string, parameters?: SqlValue[]): StoredRow | undefined {
  return store.statement<StoredRow>(sql).get(listed(parameters));
}

export function all(store: Store, sql: string, parameters?: SqlValue[]): StoredRow[] {
  return store.statement<StoredRow>(sql).all(listed(parameters));
}

/** White space, and comments that end. */
const LEADING_BLANKS = /^(?:\s+|--[^\n]*\n?|\/\*[\s\S]*?\*\/)*/;
const ALLOWED_FIRST_WORD = /^(?:select|insert|update|delete|replace)\b/i;

/**
 * Whether a page may run this text. The schema and the connection belong to the main process alone,
 * so only statements on rows pass. The engine itself refuses a second statement in one text.
 */
export function isAllowedStatement(sql: unknown): sql is string {
  // In one expression with the words, a comment could stretch over the true first word.
  return typeof sql === 'string' && ALLOWED_FIRST_WORD.test(sql.replace(LEADING_BLANKS, ''));
}

/** The engine would take a record for named parameters, and nothing for none. */
function listed(parameters: unknown): SqlValue[] {
  if (!Array.isArray(parameters)) throw new TypeError('The parameters must be a list');
  return parameters;
}
