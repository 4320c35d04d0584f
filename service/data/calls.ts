/*
 * Keeps calls in SQLite, with one row per call, one in call_people for each person whose history
 * shows it, and one in call_absences for somebody who was invited and hasn't come in. A call
 * starts with add; invite then writes to both tables for a person, and addPerson takes the absence
 * away again. Who takes part is therefore the difference between the two tables, and the history
 * uses the same absences to show a call as one person saw it. The calls row has to exist before
 * people are attached to it.
 */
import type { DataFile } from './dataFile';

/**
 * The created_at in call_people repeats that of the call, so the primary key already holds each
 * person's calls in the order of time. The partial index open_calls holds just the calls without
 * an end.
 */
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
  CREATE TABLE IF NOT EXISTS call_absences (
    call_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    is_declined INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (call_id, user_id)
  ) WITHOUT ROWID;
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
  /**
   * A number, since SQLite has no boolean type and the driver refuses to bind true or false.
   */
  is_translated: number;
  status: 'ringing' | 'active' | 'rejected' | 'ended';
  created_at: number;
  /**
   * Null until somebody answers. In a history it is also null for a person who was absent, even if
   * others talked.
   */
  answered_at: number | null;
  ended_at: number | null;
}

/**
 * The times are missing here because add sets them itself.
 */
type NewCall = Pick<CallRow, 'id' | 'type' | 'caller_id' | 'is_translated' | 'status'> &
  Partial<Pick<CallRow, 'group_id' | 'callee_id' | 'title'>>;

interface CallHistoryQuery {
  user: string;
  limit: number;
  /** The last call of the page before; calls that began at the same moment are told apart by id. */
  before: Pick<CallRow, 'id' | 'created_at'> | null;
  type: string | null;
  /**
   * Null takes every status. It can also be 'missed', which no row holds: the history query works
   * it out from the absence, the answer and the caller.
   */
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
  // Copies created_at out of the calls row. Without that row the SELECT finds nothing, and no
  // person is added and no error raised.
  const addPerson = database.prepare(
    `INSERT OR IGNORE INTO call_people (user_id, created_at, call_id)
     SELECT ?, created_at, id FROM calls WHERE id = ?`,
  );
  // An absence that is already there stays as it is, so a second invitation doesn't undo a
  // refusal.
  const missPerson = database.prepare(
    'INSERT OR IGNORE INTO call_absences (user_id, call_id) VALUES (?, ?)',
  );
  const comeAfterAll = database.prepare(
    'DELETE FROM call_absences WHERE user_id = ? AND call_id = ?',
  );
  // Changes an existing absence only: for somebody who is already in the call, or was never
  // invited, it does nothing.
  const decline = database.prepare(
    'UPDATE call_absences SET is_declined = 1 WHERE user_id = ? AND call_id = ?',
  );
  const isExpected = database
    .prepare<[string, string], 1>(
      'SELECT 1 FROM call_absences WHERE user_id = ? AND call_id = ? AND NOT is_declined',
    )
    .pluck();
  // With A, B and C in call_people and C in call_absences, this gives A and B. Whoever declined
  // still has an absence and is left out as well.
  const people = database
    .prepare<[{ call: string }], string>(
      `SELECT user_id FROM call_people WHERE call_id = @call
       EXCEPT SELECT user_id FROM call_absences WHERE call_id = @call`,
    )
    .pluck();
  // COALESCE keeps the first answer: a call answered at 1000 and again at 5000 stays answered at
  // 1000.
  const answer = database.prepare(
    "UPDATE calls SET status = 'active', answered_at = COALESCE(answered_at, ?) WHERE id = ?",
  );
  const end = database.prepare('UPDATE calls SET status = ?, ended_at = ? WHERE id = ?');
  const forget = database.prepare('DELETE FROM call_people WHERE user_id = ?');
  const forgetAbsences = database.prepare('DELETE FROM call_absences WHERE user_id = ?');
  /** As it went for this person: the others may have talked in a call that they missed or declined. */
  const history = database.prepare<Record<string, unknown>, CallRow>(
    `SELECT calls.*, iif(is_declined, 'rejected', status) AS status,
       iif(absence.call_id IS NULL, answered_at, NULL) AS answered_at
     FROM call_people own JOIN calls ON calls.id = own.call_id
     LEFT JOIN call_absences absence
       ON absence.call_id = own.call_id AND absence.user_id = own.user_id
     WHERE own.user_id = @user AND (own.created_at, own.call_id) < (@time, @id)
       AND own.created_at BETWEEN @from AND @to
       AND (@type IS NULL OR type = @type)
       AND (@status IS NULL OR iif(is_declined, 'rejected', status) = @status OR (
         @status = 'missed' AND status = 'ended' AND caller_id <> @user
           AND iif(absence.call_id IS NULL, answered_at IS NULL, NOT is_declined)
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
      // The nulls stand before the call so that its own values win. They are needed because the
      // driver throws when a named parameter is missing.
      add.run({
        group_id: null,
        callee_id: null,
        title: null,
        ...call,
        created_at: now,
        answered_at: call.status === 'active' ? now : null,
      });
      // Only after the call's own row, from which addPerson reads the time.
      for (const userId of userIds) addPerson.run(userId, call.id);
    },

    /** Shows the call in this person's history, too. */
    addPerson(callId: string, userId: string): void {
      addPerson.run(userId, callId);
      comeAfterAll.run(userId, callId);
    },
    /** Also to who misses or declines it. */
    invite(callId: string, userId: string): void {
      addPerson.run(userId, callId);
      missPerson.run(userId, callId);
    },
    decline: (callId: string, userId: string) => decline.run(userId, callId),
    /** Invited, and neither in the call nor done with it. */
    isExpected: (callId: string, userId: string) => isExpected.get(userId, callId) === 1,
    people: (callId: string) => people.all({ call: callId }),
    answer: (id: string) => answer.run(Date.now(), id),
    end: (id: string, status: 'rejected' | 'ended') => end.run(status, Date.now(), id),
    /** Takes the person's own history away; others keep theirs. */
    forget(userId: string): void {
      forget.run(userId);
      forgetAbsences.run(userId);
    },

    /** Newest first. */
    history({ before, from, to, ...query }: CallHistoryQuery): CallRow[] {
      // Without a page before, the time is larger than any real one, so the newest calls come
      // first. If calls a and b both began at 1000 and the page ended with b, the next one starts
      // with a, because (1000, a) is less than (1000, b). As for 'missed': when B answers a call
      // from A and the invited C never comes, it matches for C once the call has ended, but not
      // for B.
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
