import { expect, it } from 'vitest';
import { PHRASE_COUNT, phraseIn } from './phrases';
import { recordingOf } from './recordings';

const LANGUAGES = ['es', 'en', 'fr', 'de', 'it', 'pt', 'ru', 'zh', 'ja', 'ar', 'ko', 'pl', 'uk'];
/** The first byte of an Opus packet says how long its pieces are, and with a zero that it is one. */
const ONE_PIECE_OF_20_MS = [1, 5, 9, 13, 15, 19, 23, 27, 31].map((kind) => kind << 3);
const STEREO = 4;

it.each(LANGUAGES)('has each phrase written and spoken in %s', (language) => {
  for (let position = 0; position < PHRASE_COUNT; position++) {
    expect(phraseIn(language, position)).not.toContain('[');
    const recording = recordingOf(language, position);
    const seconds = recording.length / 50;
    expect(seconds).toBeGreaterThan(0.4);
    expect(seconds).toBeLessThan(5);
    for (const packet of recording) {
      expect(ONE_PIECE_OF_20_MS).toContain((packet[0] ?? 0) & ~STEREO);
    }
  }
  expect(recordingOf(language, PHRASE_COUNT)).toBe(recordingOf(language, 0));
});

it('says nothing in a language that nobody speaks here', () => {
  expect(recordingOf('xx', 0)).toEqual([]);
});
