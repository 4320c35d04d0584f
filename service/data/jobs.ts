/*
 * Keeps jobs that turn uploaded audio into a transcription and, if ordered, minutes. A job begins
 * as 'uploading', append collects its audio piece by piece, and audio puts the pieces together
 * again. Whoever works on a job reads it, changes the object and writes its progress back with
 * save. The languages are JSON in the table and a list in a Job, and add and read convert between
 * the two.
 */
import type { DataFile } from './dataFile';

/**
 * AUTOINCREMENT gives rising ids and doesn't reuse them after a deletion, so the id can stand for
 * age when paging. In job_audio, start is the position of a piece in the whole audio, and no two
 * pieces of a job can have the same one.
 */
export const JOB_TABLES = `
  CREATE TABLE IF NOT EXISTS jobs (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    owner_id TEXT NOT NULL,
    name TEXT NOT NULL,
    bytes INTEGER NOT NULL,             -- as announced
    received INTEGER NOT NULL DEFAULT 0,
    languages TEXT NOT NULL,            -- as JSON, the main one first
    minutes_language TEXT,              -- none: only the transcription was ordered
    state TEXT NOT NULL DEFAULT 'uploading',
    progress INTEGER NOT NULL DEFAULT 0,
    minutes_step TEXT,
    refusal TEXT,
    seconds REAL,                       -- known once the audio was checked
    opened_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS jobs_of ON jobs (owner_id, id);
  CREATE TABLE IF NOT EXISTS job_audio (
    job_id INTEGER NOT NULL,
    start INTEGER NOT NULL,
    content BLOB NOT NULL,
    PRIMARY KEY (job_id, start)
  );
`;

type JobState = 'uploading' | 'checking' | 'rejected' | 'queued' | 'running' | 'done' | 'expired';

export interface Job {
  id: number;
  owner_id: string;
  name: string;
  bytes: number;
  /**
   * The bytes stored so far, and so the position at which the next piece starts.
   */
  received: number;
  languages: string[];
  minutes_language: string | null;
  state: JobState;
  progress: number;
  minutes_step: 'waiting' | 'writing' | 'ready' | null;
  refusal: string | null;
  seconds: number | null;
  opened_at: number;
}

type Row = Omit<Job, 'languages'> & { languages: string };
type NewJob = Pick<Job, 'owner_id' | 'name' | 'bytes' | 'languages' | 'minutes_language'>;

export function createJobs({ database }: DataFile) {
  const add = database.prepare(
    `INSERT INTO jobs (owner_id, name, bytes, languages, minutes_language, opened_at)
     VALUES (@owner_id, @name, @bytes, @languages, @minutes_language, @opened_at)`,
  );
  // A string works too, because SQLite converts it for the INTEGER column: '12' finds job 12, and
  // text that is no number finds nothing.
  const find = database.prepare<[number | string], Row>('SELECT * FROM jobs WHERE id = ?');
  const page = database.prepare<[string, number, number], Row>(
    'SELECT * FROM jobs WHERE owner_id = ? AND id < ? ORDER BY id DESC LIMIT ?',
  );
  // A job can be 'done' while its minutes are still being written, so it counts here until they
  // are ready. Uploads that are still going on are left out.
  const unfinished = database.prepare<[], Row>(
    `SELECT * FROM jobs WHERE state IN ('checking', 'queued', 'running')
       OR (state = 'done' AND minutes_step IN ('waiting', 'writing'))`,
  );
  // Leaves received alone, so saving a Job that was read before a piece arrived doesn't set the
  // count back.
  const save = database.prepare(
    `UPDATE jobs SET state = @state, progress = @progress, minutes_step = @minutes_step,
       refusal = @refusal, seconds = @seconds WHERE id = @id`,
  );
  const addAudio = database.prepare(
    'INSERT INTO job_audio (job_id, start, content) VALUES (?, ?, ?)',
  );
  const receive = database.prepare('UPDATE jobs SET received = received + ? WHERE id = ?');
  const audio = database
    .prepare<[number], Buffer>('SELECT content FROM job_audio WHERE job_id = ? ORDER BY start')
    .pluck();
  // The audio goes first, as its rows are found through the jobs; with the jobs gone, it would
  // stay behind.
  const forget = database.transaction((ownerId: string) => {
    const own = 'SELECT id FROM jobs WHERE owner_id = ?';
    database.prepare(`DELETE FROM job_audio WHERE job_id IN (${own})`).run(ownerId);
    database.prepare('DELETE FROM jobs WHERE owner_id = ?').run(ownerId);
  });

  const read = (row: Row | undefined): Job | undefined =>
    row && { ...row, languages: JSON.parse(row.languages) };
  return {
    add(job: NewJob): number {
      const values = { ...job, languages: JSON.stringify(job.languages), opened_at: Date.now() };
      return Number(add.run(values).lastInsertRowid);
    },
    find: (id: number | string) => read(find.get(id)),
    /** Newest first, those before this id. */
    page: (ownerId: string, before: number, limit: number) =>
      page.all(ownerId, before, limit).map((row) => read(row) as Job),
    unfinished: () => unfinished.all().map((row) => read(row) as Job),
    save: ({ id, state, progress, minutes_step, refusal, seconds }: Job) =>
      save.run({ id, state, progress, minutes_step, refusal, seconds }),
    /** The next piece of its audio. */
    append: database.transaction((job: Job, content: Buffer) => {
      // After pieces of 100 and 50 bytes, the starts are 0 and 100 and received is 150. The Job
      // passed in isn't updated, so it must be read again before the next piece; otherwise the
      // start is taken already and the insert throws.
      addAudio.run(job.id, job.received, content);
      receive.run(content.length, job.id);
    }),
    // Loads the whole audio into memory; a job without pieces gives an empty buffer.
    audio: (id: number) => Buffer.concat(audio.all(id)),
    forget: (ownerId: string) => forget(ownerId),
  };
}
