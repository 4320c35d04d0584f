/*
 * Keeps meetings and the people who belong to them, and lets a caller ask what has changed since a
 * certain point. Inserts and updates stamp the row's changed column with a number from nextChange,
 * and changedOf compares those numbers with the last one the caller knows. Updates of both tables
 * run through set, which builds its SQL from the names of the fields given. Writing methods such
 * as add, update and putPerson read the row back, so their answer includes the table's defaults.
 * The tables have to exist before createMeetings prepares its statements.
 */
import { randomInt, randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

/**
 * The key of meeting_people begins with the meeting, so the index meetings_of_person is there to
 * start from a person. meetings_by_end serves the search for meetings whose end has passed.
 */
export const MEETING_TABLES = `
  CREATE TABLE IF NOT EXISTS meetings (
    id TEXT PRIMARY KEY,
    join_code TEXT NOT NULL UNIQUE,
    title TEXT NOT NULL,
    description TEXT NOT NULL,
    organizer_id TEXT NOT NULL,
    starts_at INTEGER NOT NULL,
    ends_at INTEGER NOT NULL,
    timezone TEXT NOT NULL,
    status TEXT NOT NULL,
    passcode_hash TEXT,
    passcode_made_at INTEGER,
    was_held INTEGER NOT NULL DEFAULT 0,
    lobby_enabled INTEGER NOT NULL,
    guests_allowed INTEGER NOT NULL,
    translation_enabled INTEGER NOT NULL,
    transcription_enabled INTEGER NOT NULL,
    subtitles_enabled INTEGER NOT NULL DEFAULT 0,
    translation_control TEXT NOT NULL,
    guest_language_control TEXT NOT NULL,
    chat_control TEXT NOT NULL,
    files_control TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    changed INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS meetings_by_end ON meetings (status, ends_at);
  CREATE TABLE IF NOT EXISTS meeting_people (
    meeting_id TEXT NOT NULL,
    identity TEXT NOT NULL, -- the user id, a guest's own, or the address of somebody invited by mail
    user_id TEXT,
    email TEXT,
    name TEXT,              -- accounts have theirs
    role TEXT NOT NULL,
    state TEXT NOT NULL,
    response TEXT,
    spoken_language TEXT,
    listen_language TEXT,
    language_set_by TEXT,
    is_translated INTEGER NOT NULL DEFAULT 1,
    can_chat INTEGER,       -- exceptions from the meeting's controls
    can_attach INTEGER,
    address TEXT,
    room_address TEXT,      -- how a guest's browser reaches the room
    waiting_since INTEGER,
    changed INTEGER NOT NULL,
    PRIMARY KEY (meeting_id, identity)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS meetings_of_person ON meeting_people (identity, meeting_id);
`;

/**
 * add starts with 'scheduled'. The queries past, starting and openOf take 'scheduled' and 'live'
 * together as not over, so a new status would have to be sorted in there.
 */
type MeetingStatus = 'scheduled' | 'live' | 'ended' | 'cancelled';
/** In the words in which it travels. */
export type MeetingRole = 'organizador' | 'copresentador' | 'asistente';

/** What the organizer decides about a meeting. */
export interface MeetingSettings {
  title: string;
  description: string;
  starts_at: number;
  ends_at: number;
  timezone: string;
  /**
   * This and the other flags are 0 or 1, as SQLite has no booleans.
   */
  lobby_enabled: number;
  guests_allowed: number;
  translation_enabled: number;
  /** What is said is kept. */
  transcription_enabled: number;
  /** What is said is shown. */
  subtitles_enabled: number;
  translation_control: string;
  guest_language_control: string;
  chat_control: string;
  files_control: string;
}

/**
 * Rows come from SELECT *, so at run time they also carry the column changed, which this type
 * leaves out.
 */
export interface Meeting extends MeetingSettings {
  id: string;
  join_code: string;
  organizer_id: string;
  status: MeetingStatus;
  /** Since it began, several people have been there at once. */
  was_held: number;
  passcode_hash: string | null;
  /**
   * Set by add where there is a passcode. update writes just the fields it is given, so a new hash
   * leaves this time as it was unless the caller passes both.
   */
  passcode_made_at: number | null;
  created_at: number;
  updated_at: number;
}

export interface MeetingPerson {
  meeting_id: string;
  identity: string;
  user_id: string | null;
  email: string | null;
  name: string | null;
  /**
   * The spelling matters for the order in people, which sorts by this text.
   */
  role: MeetingRole;
  /** Only guests wait, and only they are refused. */
  state: 'admitted' | 'waiting' | 'denied';
  response: string | null;
  spoken_language: string | null;
  listen_language: string | null;
  /** Who said which language a guest speaks, if somebody else did. */
  language_set_by: string | null;
  is_translated: number;
  can_chat: number | null;
  can_attach: number | null;
  address: string | null;
  room_address: string | null;
  /** Stays with whom somebody has let in. Nothing for who found the door open. */
  waiting_since: number | null;
}

type MeetingChanges = Partial<
  MeetingSettings & Pick<Meeting, 'status' | 'was_held' | 'passcode_hash' | 'passcode_made_at'>
>;
/**
 * The two parts of the key are left out, as they find the row and are not to be changed.
 */
type PersonChanges = Partial<Omit<MeetingPerson, 'meeting_id' | 'identity'>>;

interface MeetingRange {
  from: number;
  to: number;
  withCancelled: boolean;
}

export type Meetings = ReturnType<typeof createMeetings>;

export function createMeetings({ database, nextChange }: DataFile) {
  const byId = database.prepare<[string], Meeting>('SELECT * FROM meetings WHERE id = ?');
  const byCode = database.prepare<[string], Meeting>('SELECT * FROM meetings WHERE join_code = ?');
  // Finds meetings that overlap the range, not just those that begin in it. One from 10 to 12 is
  // in the range 11 to 15, since 12 >= 11 and 10 <= 15; one from 8 to 10 is not. Touching at a
  // border is enough.
  const inRange = database.prepare<object, Meeting>(
    `SELECT meetings.* FROM meeting_people JOIN meetings ON id = meeting_id
     WHERE identity = @user AND ends_at >= @from AND starts_at <= @to
       AND (@withCancelled = 1 OR status <> 'cancelled')
     ORDER BY starts_at, created_at`,
  );
  // Looks at the number of the meeting and at that of this person's own row. With since = 40, a
  // meeting at 38 still comes if the person's row is at 41. A change to somebody else's row does
  // not show here until the meeting itself gets a new number, as through touch.
  const changedOf = database.prepare<[string, number, number], Meeting>(
    `SELECT meetings.* FROM meeting_people JOIN meetings ON id = meeting_id
     WHERE identity = ? AND (meetings.changed > ? OR meeting_people.changed > ?)
     ORDER BY starts_at`,
  );
  const live = database.prepare<[], Meeting>("SELECT * FROM meetings WHERE status = 'live'");
  const past = database.prepare<[number], Meeting>(
    "SELECT * FROM meetings WHERE status IN ('scheduled', 'live') AND ends_at < ?",
  );
  // The lower bound is left out and the upper one included, so that spans can follow each other:
  // with 100 to 160 and then 160 to 220, a meeting that starts at 160 comes once, in the first.
  const starting = database.prepare<[number, number], Meeting>(
    "SELECT * FROM meetings WHERE status IN ('scheduled', 'live') AND starts_at > ? AND starts_at <= ?",
  );
  // Falling alphabetical order happens to be the order of rank: organizador, copresentador,
  // asistente. Within a role, whoever was changed last comes last.
  const people = database.prepare<[string], MeetingPerson>(
    'SELECT * FROM meeting_people WHERE meeting_id = ? ORDER BY role DESC, changed',
  );
  const person = database.prepare<[string, string], MeetingPerson>(
    'SELECT * FROM meeting_people WHERE meeting_id = ? AND identity = ?',
  );
  // Leaves updated_at alone, unlike update.
  const touch = database.prepare('UPDATE meetings SET changed = ? WHERE id = ?');
  const openOf = database.prepare<[string], Meeting>(
    "SELECT * FROM meetings WHERE organizer_id = ? AND status IN ('scheduled', 'live')",
  );
  // Takes the person out of all meetings at once, by identity. The meetings themselves stay, also
  // those they organized.
  const forget = database.prepare('DELETE FROM meeting_people WHERE identity = ?');
  const removePerson = database.prepare(
    'DELETE FROM meeting_people WHERE meeting_id = ? AND identity = ?',
  );

  function set(table: string, where: string, key: object, changes: object): void {
    const fields = { ...changes, changed: nextChange() };
    const assignments = Object.keys(fields).map((name) => `${name} = @${name}`);
    database
      .prepare(`UPDATE ${table} SET ${assignments.join(', ')} WHERE ${where}`)
      .run({ ...fields, ...key });
  }

  // The upper bound of randomInt is exclusive, so codes run from 100000000 to 999999999: nine
  // digits with no zero in front. A code that is taken leads to another try, and those of ended
  // meetings count as taken, since byCode does not look at the status.
  function freeCode(): string {
    const code = String(randomInt(100_000_000, 1_000_000_000));
    return byCode.get(code) ? freeCode() : code;
  }

  return {
    byId: (id: string) => byId.get(id),
    byCode: (code: string) => byCode.get(code),
    /** Those that a person has to do with, in the order in which they begin. */
    of: (user: string, { from, to, withCancelled }: MeetingRange) =>
      inRange.all({ user, from, to, withCancelled: Number(withCancelled) }),
    changedOf: (user: string, since: number) => changedOf.all(user, since, since),
    live: () => live.all(),
    /** Those that are not over, though their end lies before this time. */
    past: (time: number) => past.all(time),
    /** Those that begin after the first time, and not after the second. */
    starting: (after: number, until: number) => starting.all(after, until),
    /** Those that a person has planned, and that are not over. */
    openOf: (organizer: string) => openOf.all(organizer),
    people: (meetingId: string) => people.all(meetingId),
    person: (meetingId: string, identity: string) => person.get(meetingId, identity),

    add(settings: MeetingSettings & Pick<Meeting, 'organizer_id' | 'passcode_hash'>): Meeting {
      // One reading of the clock for all times, so created_at and updated_at are equal in a new
      // meeting.
      const now = Date.now();
      const id = randomUUID();
      // The keys become the column names of the insert, so each has to be a column. The fixed
      // fields come after the settings and win over them.
      const row = {
        ...settings,
        id,
        join_code: freeCode(),
        status: 'scheduled',
        passcode_made_at: settings.passcode_hash ? now : null,
        created_at: now,
        updated_at: now,
        changed: nextChange(),
      };
      // An array put into a template is joined by commas, which gives both the list of columns and
      // that of parameters, in the same order.
      const names = Object.keys(row);
      database
        .prepare(`INSERT INTO meetings (${names}) VALUES (${names.map((name) => `@${name}`)})`)
        .run(row);
      // Read back and not built from row, as columns such as was_held get their value from the
      // table.
      return byId.get(id) as Meeting;
    },

    // The id has to exist. For an unknown one nothing is updated, and the answer is undefined in
    // spite of its type.
    update(id: string, changes: MeetingChanges): Meeting {
      set('meetings', 'id = @id', { id }, { ...changes, updated_at: Date.now() });
      return byId.get(id) as Meeting;
    },

    /** Something in it is new, such as a message. */
    touch: (id: string) => touch.run(nextChange(), id),

    /** Makes the person part of the meeting, or changes how they are. */
    putPerson(meetingId: string, identity: string, changes: PersonChanges): MeetingPerson {
      // Makes sure there is a row, which set then changes. A new person starts as an admitted
      // asistente, and the 0 in changed lasts only until set writes a real number. Somebody
      // already there keeps whatever changes does not name: a waiting guest who gets a new name
      // goes on waiting.
      database
        .prepare(
          `INSERT OR IGNORE INTO meeting_people (meeting_id, identity, role, state, changed)
           VALUES (?, ?, 'asistente', 'admitted', 0)`,
        )
        .run(meetingId, identity);
      const key = { meeting_id: meetingId, identity };
      set('meeting_people', 'meeting_id = @meeting_id AND identity = @identity', key, changes);
      return person.get(meetingId, identity) as MeetingPerson;
    },

    forget: (userId: string) => forget.run(userId),

    // No row is left to carry a change number, so afterwards changedOf no longer gives this
    // meeting to that person.
    removePerson: (meetingId: string, identity: string) => removePerson.run(meetingId, identity),
  };
}
