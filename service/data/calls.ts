import type { DataFile } from './dataFile';

export const CALL_TABLES = `
  CREATE TABLE IF NOT EXISTS calls (
    id TEXT PRIMARY KEY,
    type TEXT NOT NULL,
    group_id TEXT,
    caller_id TEXT NOT NULL,
    callee_id TEXT,
    title TEXT,
    is_translated INTEGER NOT NULL,
    status TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    answered_at INTEGER,
    ended_at INTEGER
  );
  CREATE INDEX IF NOT EXISTS open_calls ON calls (id) WHERE ended_at IS NULL;
  CREATE TABLE IF NOT EXISTS call_people (
    user_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    call_id TEXT NOT NULL,
    PRIMARY KEY (user_id, created_at, call_id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS people_of_calls ON call_people (call_id);
`;

export interface CallRow {
  id: string;
  type: 'audio' | 'video' | 'local_translation';
  group_id: string | null;
  caller_id: string;
  /** Only calls between two people have one. */
  callee_id: string | null;
  /** What stands for the other person where there is none. */
  title: string | null;
  is_translated: number;
  status: 'ringing' | 'active' | 'rejected' | 'ended';
  created_at: number;
  answered_at: number | null;
  ended_at: number | null;
}

type NewCall = Pick<CallRow, 'id' | 'type' | 'caller_id' | 'is_translated' | 'status'> &
  Partial<Pick<CallRow, 'group_id' | 'callee_id' | 'title'>>;

interface CallHistoryQuery {
  user: string;
  limit: number;
  /** The last call of the page before; calls that began at the same moment are told apart by id. */
  before: Pick<CallRow, 'id' | 'created_at'> | null;
  type: string | null;
  status: string | null;
  from: number | null;
  to: number | null;
}

export type Calls = ReturnType<typeof createCalls>;

export function createCalls({ database }: DataFile) {
  const byId = database.prepare<[string], CallRow>('SELECT * FROM calls WHERE id = ?');
  const add = database.prepare(
    `INSERT INTO calls (id, type, group_id, caller_id, callee_id, title, is_translated, status, created_at, answered_at)
     VALUES (@id, @type, @group_id, @caller_id, @callee_id, @title, @is_translated, @status, @created_at, @answered_at)`,
  );
  const addPerson = database.prepare(
    `INSERT OR IGNORE INTO call_people (user_id, created_at, call_id)
     SELECT ?, created_at, id FROM calls WHERE id = ?`,
  );
  const people = database
    .prepare<[string], string>('SELECT user_id FROM call_people WHERE call_id = ?')
    .pluck();
  const answer = database.prepare(
    "UPDATE calls SET status = 'active', answered_at = COALESCE(answered_at, ?) WHERE id = ?",
  );
  const end = database.prepare('UPDATE calls SET status = ?, ended_at = ? WHERE id = ?');
  const forget = database.prepare('DELETE FROM call_people WHERE user_id = ?');
  const history = database.prepare<Record<string, unknown>, CallRow>(
    `SELECT calls.* FROM call_people own JOIN calls ON calls.id = own.call_id
     WHERE own.user_id = @user AND (own.created_at, own.call_id) < (@time, @id)
       AND own.created_at BETWEEN @from AND @to
       AND (@type IS NULL OR type = @type)
       AND (@status IS NULL OR status = @status OR (
         @status = 'missed' AND status = 'ended' AND answered_at IS NULL AND caller_id <> @user
       ))
     ORDER BY own.created_at DESC, own.call_id DESC LIMIT @limit`,
  );

  // Whatever was going on ended with the service, nobody knows when: better a call without a length
  // than one that lasted until today.
  database.exec(
    `UPDATE calls SET status = 'ended', ended_at = COALESCE(answered_at, created_at)
     WHERE ended_at IS NULL`,
  );

  return {
    byId: (id: string) => byId.get(id),

    add(call: NewCall, userIds: string[]): void {
      const now = Date.now();
      add.run({
        group_id: null,
        callee_id: null,
        title: null,
        ...call,
        created_at: now,
        answered_at: call.status === 'active' ? now : null,
      });
      for (const userId of userIds) addPerson.run(userId, call.id);
    },

    /** Shows the call in this person's history, too. */
    addPerson: (callId: string, userId: string) => addPerson.run(userId, callId),
    people: (callId: string) => people.all(callId),
    answer: (id: string) => answer.run(Date.now(), id),
    end: (id: string, status: 'rejected' | 'ended') => end.run(status, Date.now(), id),
    /** Takes the person's own history away; others keep theirs. */
    forget: (userId: string) => forget.run(userId),

    /** Newest first. */
    history({ before, from, to, ...query }: CallHistoryQuery): CallRow[] {
      return history.all({
        ...query,
        time: before?.created_at ?? Number.MAX_SAFE_INTEGER,
        id: before?.id ?? '',
        from: from ?? 0,
        to: to ?? Number.MAX_SAFE_INTEGER,
      });
    },
  };
}
