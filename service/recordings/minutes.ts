import type { Job } from '../data';
import { PHRASE_COUNT, phraseIn } from '../rooms';
import { writePdf } from './pdf';

const SECONDS_BETWEEN_PHRASES = 5;
const UNKNOWN_LENGTH_SECONDS = 60;

/** What the minutes are written as. A PDF is null where its letters can't be written. */
export const FORMATS: Record<string, (job: Job) => { type: string; content: Buffer | null }> = {
  'acta.md': (job) => ({
    type: 'text/markdown; charset=utf-8',
    content: Buffer.from(
      [`# ${titleOf(job)}`, about(job), ...sentences(job).map((line) => `- ${line}`), ''].join(
        '\n\n',
      ),
    ),
  }),
  'acta.pdf': (job) => ({
    type: 'application/pdf',
    content: writePdf(titleOf(job), [about(job), '', ...sentences(job)]),
  }),
};

/** Recordings come as files. */
const titleOf = ({ name }: Job): string => name.replace(/\.\w+$/, '');

function about({ opened_at, languages }: Job): string {
  return `${new Date(opened_at).toISOString().slice(0, 10)} · ${languages.join(', ')}`;
}

/** Nobody listens to the recording here: everyone says what people say in this world. */
function sentences({ seconds, languages, minutes_language }: Job): string[] {
  const length = seconds ?? UNKNOWN_LENGTH_SECONDS;
  const count = Math.min(PHRASE_COUNT, Math.ceil(length / SECONDS_BETWEEN_PHRASES));
  return Array.from({ length: count }, (_, position) => {
    const speaker = (position % languages.length) + 1;
    return `${speaker}: ${phraseIn(minutes_language ?? '', position)}`;
  });
}
