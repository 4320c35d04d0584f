import type { DataFile } from './dataFile';

export const TRANSCRIPT_TABLES = `
  CREATE TABLE IF NOT EXISTS meeting_sentences (
    meeting_id TEXT NOT NULL,
    said_at INTEGER NOT NULL,
    speaker TEXT NOT NULL, -- by name
    language TEXT NOT NULL,
    texts TEXT NOT NULL    -- by language, the original among them
  );
  CREATE INDEX IF NOT EXISTS sentences_of_meeting ON meeting_sentences (meeting_id, said_at);
`;

interface Sentence {
  said_at: number;
  speaker: string;
  language: string;
  texts: Record<string, string>;
}

type Row = Omit<Sentence, 'texts'> & { texts: string };

export function createTranscripts({ database }: DataFile) {
  const add = database.prepare(
    `INSERT INTO meeting_sentences (meeting_id, said_at, speaker, language, texts)
     VALUES (?, ?, ?, ?, ?)`,
  );
  const of = database.prepare<[string], Row>(
    `SELECT said_at, speaker, language, texts FROM meeting_sentences
     WHERE meeting_id = ? ORDER BY said_at, rowid`,
  );
  const forgetUntil = database.prepare('DELETE FROM meeting_sentences WHERE said_at <= ?');
  return {
    add: (meetingId: string, { said_at, speaker, language, texts }: Sentence) =>
      add.run(meetingId, said_at, speaker, language, JSON.stringify(texts)),
    of: (meetingId: string): Sentence[] =>
      of.all(meetingId).map((row) => ({ ...row, texts: JSON.parse(row.texts) })),
    forgetUntil: (time: number) => forgetUntil.run(time),
  };
}
