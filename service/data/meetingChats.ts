/*
 * Keeps the chat of meetings in SQLite: the messages, who has read them, and to which meeting an
 * uploaded file belongs. The tables have to exist before createMeetingChats runs, because it
 * prepares its statements at once, and preparing fails on an unknown table. The object it returns
 * puts a thin function around each statement. Content travels as an object and lies in the table
 * as JSON text, so add and edit turn it into text and parse turns it back. A removed message stays
 * as an emptied row with is_deleted set, and the queries decide for themselves whether such rows
 * count.
 */
import type { DataFile } from './dataFile';

/**
 * Can be run at each start, since what exists is left alone. For the same reason a column added
 * here does not reach a table that is already there.
 */
export const MEETING_CHAT_TABLES = `
  CREATE TABLE IF NOT EXISTS meeting_messages (
    id TEXT PRIMARY KEY,
    meeting_id TEXT NOT NULL,
    sender_id TEXT NOT NULL,
    sent_at INTEGER NOT NULL,
    content TEXT NOT NULL,
    edited_at INTEGER,
    is_deleted INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX IF NOT EXISTS meeting_messages_by_time ON meeting_messages (meeting_id, sent_at);
  CREATE TABLE IF NOT EXISTS meeting_reads (
    message_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    read_at INTEGER NOT NULL,
    PRIMARY KEY (message_id, user_id)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS meeting_files (
    file_id TEXT PRIMARY KEY,
    meeting_id TEXT NOT NULL,
    uploaded_by TEXT NOT NULL
  );
`;

/**
 * As the callers get it, with content parsed. edited_at is null until the first edit, and
 * is_deleted is 0 or 1, as SQLite has no booleans.
 */
export interface MeetingMessage {
  id: string;
  meeting_id: string;
  sender_id: string;
  sent_at: number;
  /** As its sender wrote it. */
  content: Record<string, unknown>;
  edited_at: number | null;
  is_deleted: number;
}

/**
 * As it lies in the table, with content still JSON text.
 */
type Row = Omit<MeetingMessage, 'content'> & { content: string };

export interface MeetingChatPage {
  meeting: string;
  /** Who reads it. */
  user: string;
  limit: number;
  offset: number;
}

/** Of what somebody wrote whom the only other one has blocked, that one sees nothing. */
const IS_VISIBLE = "is_deleted = 0 AND content ->> '$.withheld_from' IS NOT @user";

export function createMeetingChats({ database }: DataFile) {
  const byId = database.prepare<[string], Row>('SELECT * FROM meeting_messages WHERE id = ?');
  // The id settles the order of messages sent in the same millisecond. Without it their order
  // could differ from one query to the next, and a message could show up on two pages or on none.
  const page = database.prepare<MeetingChatPage, Row>(
    `SELECT * FROM meeting_messages WHERE meeting_id = @meeting AND ${IS_VISIBLE}
     ORDER BY sent_at DESC, id DESC LIMIT @limit OFFSET @offset`,
  );
  // Knows no user, so messages withheld from somebody are counted too; deleted ones are not.
  const count = database
    .prepare<[string], number>(
      'SELECT COUNT(*) FROM meeting_messages WHERE meeting_id = ? AND is_deleted = 0',
    )
    .pluck();
  // Deleted messages count here, so removing the newest does not move the time back. MAX over no
  // rows is null, which becomes 0 for a meeting without messages.
  const lastSentAt = database
    .prepare<[string], number>(
      'SELECT COALESCE(MAX(sent_at), 0) FROM meeting_messages WHERE meeting_id = ?',
    )
    .pluck();
  // Windows tell what they read of the newest page alone: what came before it is no news any more.
  const countUnread = database
    .prepare<{ meeting: string; user: string }, number>(
      `SELECT COUNT(*) FROM meeting_messages
       WHERE meeting_id = @meeting AND ${IS_VISIBLE} AND sender_id <> @user AND sent_at > COALESCE((
         SELECT sent_at FROM meeting_messages WHERE meeting_id = @meeting AND EXISTS (
           SELECT 1 FROM meeting_reads WHERE message_id = id AND user_id = @user
         ) ORDER BY sent_at DESC LIMIT 1
       ), 0)`,
    )
    .pluck();
  const add = database.prepare(
    `INSERT INTO meeting_messages (id, meeting_id, sender_id, sent_at, content)
     VALUES (@id, @meeting_id, @sender_id, @sent_at, @content)`,
  );
  const edit = database.prepare(
    'UPDATE meeting_messages SET content = ?, edited_at = ? WHERE id = ?',
  );
  // The content becomes an empty object and not an empty text, as parse and the ->> in IS_VISIBLE
  // both need valid JSON.
  const remove = database.prepare(
    `UPDATE meeting_messages SET content = '{}', is_deleted = 1 WHERE id = ?`,
  );
  // RETURNING gives one meeting id for each message removed, so a meeting can come several times.
  // The condition on is_deleted keeps meetings out whose messages from this sender were all
  // removed before.
  const removeAllOf = database
    .prepare<[string], string>(
      `UPDATE meeting_messages SET content = '{}', is_deleted = 1
       WHERE sender_id = ? AND is_deleted = 0 RETURNING meeting_id`,
    )
    .pluck();
  // The first reading stands: a second one for the same message and user is ignored and leaves
  // read_at as it was.
  const markRead = database.prepare(
    'INSERT OR IGNORE INTO meeting_reads (message_id, user_id, read_at) VALUES (?, ?, ?)',
  );
  const readBy = database.prepare<[string], { user_id: string; read_at: number }>(
    'SELECT user_id, read_at FROM meeting_reads WHERE message_id = ? ORDER BY read_at',
  );
  const addFile = database.prepare(
    'INSERT INTO meeting_files (file_id, meeting_id, uploaded_by) VALUES (?, ?, ?)',
  );
  const file = database.prepare<[string], { meeting_id: string; uploaded_by: string }>(
    'SELECT meeting_id, uploaded_by FROM meeting_files WHERE file_id = ?',
  );

  return {
    // Inside these methods a name such as byId means the prepared statement above, as a method
    // written this way does not bring its own name into scope.
    byId(id: string): MeetingMessage | undefined {
      const row = byId.get(id);
      return row && parse(row);
    },
    /** The newest first. */
    page: (wanted: MeetingChatPage) => page.all(wanted).map(parse),
    count: (meetingId: string) => count.get(meetingId) as number,
    lastSentAt: (meetingId: string) => lastSentAt.get(meetingId) as number,
    // Counts what others sent after the newest message that this user has marked as read. With
    // messages at 100, 200 and 300, of which only 200 is marked, the answer is 1: 300 counts,
    // while 100 passes as read. With no mark at all the bound is 0, and all visible messages of
    // others count. A marked message that was deleted later still serves as the bound.
    countUnread: (meeting: string, user: string) => countUnread.get({ meeting, user }) as number,
    // edited_at and is_deleted come from the table's defaults. An id that is already there makes
    // the insert throw.
    add: (message: Omit<MeetingMessage, 'edited_at' | 'is_deleted'>) =>
      add.run({ ...message, content: JSON.stringify(message.content) }),
    edit: (id: string, content: MeetingMessage['content'], editedAt: number) =>
      edit.run(JSON.stringify(content), editedAt, id),
    // Gives back the result of the statement; for an unknown id its number of changes is 0.
    remove: (id: string) => remove.run(id),
    /** Answers in which meetings there were any. */
    removeAllOf: (senderId: string) => new Set(removeAllOf.all(senderId)),
    // True only for the first reading, since an ignored insert changes no row.
    markRead: (id: string, userId: string) => markRead.run(id, userId, Date.now()).changes > 0,
    readBy: (id: string) => readBy.all(id),
    addFile: (fileId: string, meetingId: string, uploadedBy: string) =>
      addFile.run(fileId, meetingId, uploadedBy),
    /** To which meeting a file belongs. */
    file: (fileId: string) => file.get(fileId),
  };
}

/**
 * Undoes the JSON.stringify of add and edit, and leaves the other columns as they are.
 */
function parse(row: Row): MeetingMessage {
  return { ...row, content: JSON.parse(row.content) };
}
