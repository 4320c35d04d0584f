/// <reference path="../../node_modules/@breezystack/lamejs/type.d.ts" />
import { Mp3Encoder } from '@breezystack/lamejs';
import { strToU8, zipSync } from 'fflate';
import { isLanguage } from '../configuration';
import { bytes, type Router, refuse } from '../http';
import { translate } from './translation';

const SAMPLE_RATE = 22_050;
const TONE_SECONDS = 0.3;
/** Steps of a major chord, in half tones. */
const MELODY = [0, 4, 7, 12, 7];

/**
 * Nobody listens here: every note is taken for the words "voice message", and the translated voice
 * is a short tune, higher for a woman's voice than for a man's.
 */
export function addVoiceNoteCalls(router: Router): void {
  router.signedIn('POST', '/api/translate-audio', async ({ readForm }) => {
    const form = await readForm();
    const audio = form.get('audio');
    const language = String(form.get('target_language'));
    if (!(audio instanceof File) || audio.size === 0) return refuse(400, 'NO_FILE');
    if (!isLanguage(language)) return refuse(400, 'MISSING_REQUIRED_FIELD');
    const told = String(form.get('source_language'));
    const otherLanguage = language === 'es' ? 'en' : 'es';
    const source = isLanguage(told) ? told : otherLanguage;
    const heard = translate('Mensaje de voz', source);
    const metadata = {
      source_audio: { transcribed_text: heard },
      source_language: source,
      translations: { [language]: translate(heard, language) },
      audio_files_info: { [language]: { filename: `${language}.mp3` } },
    };
    const archive = zipSync({
      [`${language}.mp3`]: makeTune(form.get('gender') === 'female' ? 440 : 220),
      'metadata.json': strToU8(JSON.stringify(metadata)),
    });
    return bytes(archive, 'application/zip');
  });
}

function makeTune(baseHertz: number): Uint8Array {
  const toneLength = Math.round(SAMPLE_RATE * TONE_SECONDS);
  const samples = new Int16Array(toneLength * MELODY.length);
  for (const [index, step] of MELODY.entries()) {
    const hertz = baseHertz * 2 ** (step / 12);
    for (let at = 0; at < toneLength; at++) {
      const loudness = Math.sin((Math.PI * at) / toneLength) * 9000;
      samples[index * toneLength + at] =
        Math.sin((2 * Math.PI * hertz * at) / SAMPLE_RATE) * loudness;
    }
  }
  const encoder = new Mp3Encoder(1, SAMPLE_RATE, 64);
  // The encoder gives signed bytes.
  const pieces = [encoder.encodeBuffer(samples), encoder.flush()];
  return Buffer.concat(pieces.map((piece) => new Uint8Array(piece)));
}
