import type { Data, Meeting, User } from '../data';
import { sendFile } from '../messaging';
import type { Words } from '../rooms';
import { fail, succeed } from './answers';
import type { MeetingRouter } from './meetingRouter';
import type { Wire } from './wire';

export const KEPT_DAYS = 15;
const HOUR_MS = 3_600_000;
const KEPT_MS = KEPT_DAYS * 24 * HOUR_MS;
/** How long a subtitle stands when nobody says anything after it. */
const LONGEST_SUBTITLE_MS = 5000;

interface Line {
  startMs: number;
  endMs: number;
  speaker: string;
  text: string;
}

/** What a transcript is written as, by the end of the file's name. */
const FORMATS: Record<string, { type: string; write(line: Line, index: number): string }> = {
  txt: {
    type: 'text/plain; charset=utf-8',
    write: ({ startMs, speaker, text }) => `[${clock(startMs)}] ${speaker}: ${text}\n`,
  },
  srt: {
    type: 'application/x-subrip; charset=utf-8',
    write({ startMs, endMs, speaker, text }, index) {
      const [start, end] = [startMs, endMs].map((ms) => `${clock(ms)},${fraction(ms)}`);
      return `${index + 1}\n${start} --> ${end}\n${speaker}: ${text}\n\n`;
    },
  },
};

/** Whether what is said now is written down: as it was planned, as long as there are subtitles. */
export const isKept = (meeting: Meeting): boolean =>
  Boolean(meeting.transcription_enabled && meeting.subtitles_enabled);

interface Needs {
  data: Data;
  wire: Wire;
}

type Transcript = ReturnType<typeof createTranscript>;

/** What is written down of a meeting whose organizer wants to keep it. */
export function createTranscript({ data, wire }: Needs) {
  const { meetings, transcripts } = data;
  const forgetOld = () => transcripts.forgetUntil(Date.now() - KEPT_MS);
  forgetOld();
  const clock = setInterval(forgetOld, HOUR_MS);
  return {
    close: () => clearInterval(clock),

    write(meeting: Meeting, { speaker, language, text, translations, timestamp }: Words): void {
      const person = meetings.person(meeting.id, speaker);
      if (!isKept(meeting) || !person) return;
      transcripts.add(meeting.id, {
        said_at: Date.parse(timestamp),
        speaker: wire.nameOf(person),
        language,
        texts: { ...translations, [language]: text },
      });
    },

    /** Nothing is left of a sentence when its days are over. */
    read(meeting: Meeting) {
      forgetOld();
      return transcripts.of(meeting.id);
    },
  };
}

export function addTranscriptRequests(calls: MeetingRouter, transcript: Transcript): void {
  calls.members('GET', '/acta', ({ meeting }) => {
    const sentences = transcript.read(meeting);
    const isAvailable = sentences.length > 0;
    return succeed({
      acta_enabled: isKept(meeting),
      available: isAvailable,
      sentences: sentences.length,
      languages: [...new Set(sentences.flatMap(({ texts }) => Object.keys(texts)))],
      formats: isAvailable ? Object.keys(FORMATS) : [],
      expires_at: sentences[0] ? sentences[0].said_at + KEPT_MS : null,
    });
  });

  calls.members('GET', '/acta/:format', ({ meeting, params, user }) => {
    const extension = params.format ?? '';
    const format = Object.hasOwn(FORMATS, extension) ? FORMATS[extension] : undefined;
    const lines = toLines(transcript.read(meeting), user);
    if (!format || lines.length === 0) return fail(404, 'NOT_FOUND');
    const content = Buffer.from(lines.map(format.write).join(''));
    return sendFile({ name: `${meeting.title}.${extension}`, type: format.type, content });
  });
}

/** In the reader's language, as far as it was said or translated into it. */
function toLines(sentences: ReturnType<Transcript['read']>, reader: User): Line[] {
  const beganAt = sentences[0]?.said_at ?? 0;
  return sentences.map(({ said_at, speaker, language, texts }, index) => {
    const startMs = said_at - beganAt;
    const nextMs = (sentences[index + 1]?.said_at ?? Number.POSITIVE_INFINITY) - beganAt;
    return {
      startMs,
      endMs: Math.min(nextMs, startMs + LONGEST_SUBTITLE_MS),
      speaker: toOneLine(speaker),
      text: toOneLine(texts[reader.preferred_language ?? ''] ?? texts[language] ?? ''),
    };
  });
}

/** A guest's name with a line break would put words into somebody else's mouth. */
const toOneLine = (text: string) => text.replace(/[\s\p{Cc}]+/gu, ' ');

const clock = (ms: number) =>
  [ms / 3_600_000, (ms / 60_000) % 60, (ms / 1000) % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');
const fraction = (ms: number) => String(ms % 1000).padStart(3, '0');
