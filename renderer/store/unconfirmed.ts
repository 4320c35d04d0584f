import { createDatabaseRequests } from './databaseRequests';

const { run, select } = createDatabaseRequests('Unconfirmed');

/** What was told to the service, which answers nothing. A later one about the same takes its place. */
export interface ToldNote<Event extends string = string> {
  event: Event;
  about: string;
  /** As JSON. */
  payload: string;
}

/** Like the others here, it never rejects. */
export async function keepNote(note: ToldNote): Promise<void> {
  await change('INSERT OR REPLACE INTO unconfirmed (event, about, payload) VALUES (?, ?, ?)', note);
}

/** Only as it was told: a later one stays. */
export async function forgetNote(note: ToldNote): Promise<void> {
  await change('DELETE FROM unconfirmed WHERE event = ? AND about = ? AND payload = ?', note);
}

export function readNotes<Event extends string>(): Promise<ToldNote<Event>[]> {
  const sql = 'SELECT event, about, payload FROM unconfirmed';
  return select<ToldNote<Event>>('Error reading what was told', sql, []).catch(() => []);
}

async function change(sql: string, { event, about, payload }: ToldNote): Promise<void> {
  await run('Error noting what was told', sql, [event, about, payload]).catch(() => {});
}
