/*
 * Keeps the phone numbers that people order, together with the orders, the outcome of document
 * reviews and the approvals that belong to them, all by owner. A number given back keeps its row
 * with the status 'released', which frees the number for a new row. The answers to requirements
 * lie in the table as JSON text: add and update write them so, and toNumber reads them back. The
 * tables have to exist before createPhoneNumbers prepares its statements.
 */
import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

/**
 * The unique index phone_number_held leaves out released rows, so one number can have many of
 * those but just one other. AUTOINCREMENT never gives an id out twice, so an order cannot come to
 * point at a later number. phone_approvals has to keep its rowid, by which approvals sorts.
 */
export const PHONE_NUMBER_TABLES = `
  CREATE TABLE IF NOT EXISTS phone_numbers (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    owner_id TEXT NOT NULL,
    number TEXT NOT NULL,
    country TEXT NOT NULL,
    type TEXT NOT NULL,
    area TEXT,
    status TEXT NOT NULL,
    reason TEXT,
    answer_mode TEXT NOT NULL DEFAULT 'app',
    forward_to TEXT,
    caller_language TEXT,
    answer_language TEXT,
    original_volume INTEGER NOT NULL DEFAULT 10,
    answers TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS phone_numbers_of ON phone_numbers (owner_id, id);
  CREATE UNIQUE INDEX IF NOT EXISTS phone_number_held
    ON phone_numbers (number) WHERE status <> 'released';
  CREATE TABLE IF NOT EXISTS phone_number_orders (
    owner_id TEXT NOT NULL,
    key TEXT NOT NULL,
    content_hash TEXT NOT NULL,
    phone_number_id INTEGER NOT NULL,
    PRIMARY KEY (owner_id, key)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS phone_documents (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL,
    is_expired INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS phone_approvals (
    owner_id TEXT NOT NULL,
    country TEXT NOT NULL,
    type TEXT NOT NULL,
    area TEXT NOT NULL,
    approved_at INTEGER NOT NULL,
    PRIMARY KEY (owner_id, country, type, area)
  );
`;

/** How the answer to each requirement stands, by its id. The answers themselves are not kept. */
export type RequirementStates = Record<string, 'given' | 'expired' | 'accepted' | 'declined'>;

export interface PhoneNumber {
  id: number;
  owner_id: string;
  /** Held from the order on, and told once the number is active. */
  number: string;
  country: string;
  type: string;
  area: string | null;
  status: 'ordering' | 'documents_review' | 'declined' | 'active' | 'released';
  reason: string | null;
  answer_mode: string;
  forward_to: string | null;
  caller_language: string | null;
  answer_language: string | null;
  original_volume: number;
  answers: RequirementStates;
}

type NewPhoneNumber = Pick<
  PhoneNumber,
  'owner_id' | 'number' | 'country' | 'type' | 'area' | 'status' | 'answers'
>;
/**
 * Neither the owner nor the number of a row can change; another number means another row.
 */
export type PhoneNumberChanges = Partial<Omit<PhoneNumber, 'id' | 'owner_id' | 'number'>>;

/**
 * There is one for each owner and key. A second insert with the same pair throws, so findOrder has
 * to be asked before addOrder.
 */
interface Order {
  content_hash: string;
  phone_number_id: number;
}

interface Approval {
  country: string;
  type: string;
  /** Empty where the papers hold for the whole country. */
  area: string;
  approved_at: number;
}

export type PhoneNumbers = ReturnType<typeof createPhoneNumbers>;

export function createPhoneNumbers({ database }: DataFile) {
  type Row = Omit<PhoneNumber, 'answers'> & { answers: string };
  const of = database.prepare<[string], Row>(
    'SELECT * FROM phone_numbers WHERE owner_id = ? ORDER BY id',
  );
  const byId = database.prepare<[number], Row>('SELECT * FROM phone_numbers WHERE id = ?');
  const unsettled = database
    .prepare<[], number>(
      `SELECT id FROM phone_numbers WHERE status IN ('ordering', 'documents_review')`,
    )
    .pluck();
  // The same condition as in the index phone_number_held: where this finds a row, adding the
  // number again under any status but 'released' would throw.
  const isHeld = database
    .prepare<[string], number>(
      `SELECT 1 FROM phone_numbers WHERE number = ? AND status <> 'released'`,
    )
    .pluck();
  const add = database.prepare(
    `INSERT INTO phone_numbers (owner_id, number, country, type, area, status, answers)
     VALUES (@owner_id, @number, @country, @type, @area, @status, @answers)`,
  );
  const findOrder = database.prepare<[string, string], Order>(
    'SELECT * FROM phone_number_orders WHERE owner_id = ? AND key = ?',
  );
  const addOrder = database.prepare(
    `INSERT INTO phone_number_orders (owner_id, key, content_hash, phone_number_id)
     VALUES (?, ?, ?, ?)`,
  );
  const addDocument = database.prepare(
    'INSERT INTO phone_documents (id, owner_id, is_expired) VALUES (?, ?, ?)',
  );
  // Asks for the owner as well, so the document of somebody else is not found.
  const findDocument = database.prepare<[string, string], { is_expired: number }>(
    'SELECT is_expired FROM phone_documents WHERE id = ? AND owner_id = ?',
  );
  // The rowid settles the order of approvals made in the same millisecond.
  const approvals = database.prepare<[string], Approval>(
    'SELECT * FROM phone_approvals WHERE owner_id = ? ORDER BY approved_at, rowid',
  );
  const approve = database.prepare(
    `INSERT OR IGNORE INTO phone_approvals (owner_id, country, type, area, approved_at)
     VALUES (?, ?, ?, ?, ?)`,
  );
  // Undoes the JSON.stringify of add and update.
  const toNumber = (row: Row): PhoneNumber => ({ ...row, answers: JSON.parse(row.answers) });

  function find(id: number): PhoneNumber | undefined {
    const row = byId.get(id);
    return row && toNumber(row);
  }

  return {
    /** Oldest first, those given back among them. */
    of: (ownerId: string) => of.all(ownerId).map(toNumber),
    find,
    // The statement gives 1 for a held number and undefined where there is no row.
    isHeld: (number: string) => isHeld.get(number) !== undefined,
    /** Those whose order or review is still under way. */
    unsettled: () => unsettled.all(),

    add(fields: NewPhoneNumber): number {
      const row = { ...fields, answers: JSON.stringify(fields.answers) };
      // Gives back the id of the new row. SQLite's binding may answer with a bigint here, hence
      // the conversion.
      return Number(add.run(row).lastInsertRowid);
    },

    update(id: number, changes: PhoneNumberChanges): void {
      // The answers are taken out because they alone need turning into JSON. Where none are given,
      // spreading undefined adds no field, and the stored ones stay.
      const { answers, ...others } = changes;
      const fields = { ...others, ...(answers && { answers: JSON.stringify(answers) }) };
      const names = Object.keys(fields);
      // Without a field the statement would have an empty SET, which is a syntax error.
      if (names.length === 0) return;
      const assignments = names.map((name) => `${name} = @${name}`).join(', ');
      database
        .prepare(`UPDATE phone_numbers SET ${assignments} WHERE id = @id`)
        .run({ ...fields, id });
    },

    findOrder: (ownerId: string, key: string) => findOrder.get(ownerId, key),
    addOrder: (ownerId: string, key: string, { content_hash, phone_number_id }: Order) =>
      addOrder.run(ownerId, key, content_hash, phone_number_id),

    /** Of a document only what the review says of it is kept, never the document. */
    addDocument(ownerId: string, isExpired: boolean): string {
      const id = randomUUID();
      // Here addDocument is the prepared statement, not this method. The flag is stored as 0 or 1.
      addDocument.run(id, ownerId, Number(isExpired));
      return id;
    },
    findDocument: (id: string, ownerId: string) => findDocument.get(id, ownerId),

    approvals: (ownerId: string) => approvals.all(ownerId),
    // A null area has to become text: the column refuses null, and OR IGNORE would then drop the
    // approval without an error. Approving the same thing again keeps the first time.
    approve: ({ owner_id, country, type, area }: PhoneNumber) =>
      approve.run(owner_id, country, type, area ?? '', Date.now()),

    // Deletes the rows outright, so numbers that this owner held are no longer held afterwards.
    forget(ownerId: string): void {
      for (const table of TABLES_WITH_OWNER) {
        database.prepare(`DELETE FROM ${table} WHERE owner_id = ?`).run(ownerId);
      }
    },
  };
}

/**
 * A table name cannot be bound as a parameter, so forget puts these into its SQL. Each needs a
 * column owner_id, and a new table with data of an owner has to be listed here, or forget leaves
 * its rows behind.
 */
const TABLES_WITH_OWNER = [
  'phone_numbers',
  'phone_number_orders',
  'phone_documents',
  'phone_approvals',
];
