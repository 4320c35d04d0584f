import { hasDatabase } from './accountDatabase';
import { createDatabaseRequests } from './databaseRequests';

const { run, select } = createDatabaseRequests('ReunionesLista');

/** What the list of meeting chats says in words. All else of it lies in the page's storage. */
export interface MeetingChatWords {
  title?: string;
  /** Null when nothing is written there any more. */
  lastMessagePreview?: string | null;
}

type WordsOfMeeting = MeetingChatWords & { id: string };

/** What is not given stays as it is. Like the next one, it never rejects. */
export async function storeMeetingChatWords(words: WordsOfMeeting[]): Promise<void> {
  const told = words.map(({ id, title, lastMessagePreview }) => ({
    id,
    title,
    preview: lastMessagePreview === null ? '' : lastMessagePreview,
  }));
  await change(
    'Error storing the words of meeting chats',
    `INSERT INTO meeting_chats (id, title, last_message)
    SELECT value ->> 'id', value ->> 'title', value ->> 'preview' FROM json_each(?) WHERE true
    ON CONFLICT (id) DO UPDATE SET
      title = COALESCE(excluded.title, title),
      last_message = COALESCE(excluded.last_message, last_message)`,
    told,
  );
}

/** Forgets those of all other meetings. */
export async function keepMeetingChatWords(meetingIds: string[]): Promise<void> {
  await change(
    'Error deleting the words of meeting chats',
    'DELETE FROM meeting_chats WHERE id NOT IN (SELECT value FROM json_each(?))',
    meetingIds,
  );
}

/** By the meetings' ids. */
export async function readMeetingChatWords(): Promise<Map<string, MeetingChatWords>> {
  if (!hasDatabase()) return new Map();
  const rows = await select<WordsOfMeeting>(
    'Error reading the words of meeting chats',
    'SELECT id, title, last_message AS lastMessagePreview FROM meeting_chats',
    [],
  );
  return new Map(rows.map((words) => [words.id, words]));
}

async function change(failure: string, sql: string, list: unknown[]): Promise<void> {
  // A failure is logged where it happens.
  if (hasDatabase()) await run(failure, sql, [JSON.stringify(list)]).catch(() => {});
}
