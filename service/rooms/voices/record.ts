/**
 * Records the phrases in all languages, with espeak-ng and ffmpeg:
 *
 *     npx tsx service/rooms/voices/record.ts
 *
 * Each language's file is a chain of Ogg streams, one for each phrase. The service only reads them.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { PHRASE_COUNT, phraseIn } from './phrases';

const SPEAKERS: Record<string, string> = {
  es: 'es',
  en: 'en-us',
  fr: 'fr-fr',
  de: 'de',
  it: 'it',
  pt: 'pt',
  ru: 'ru',
  zh: 'cmn-latn-pinyin',
  ja: 'ja',
  ar: 'ar',
  ko: 'ko',
  pl: 'pl',
  uk: 'uk',
};

/** The speech program reads neither Chinese characters nor those that Japanese took from them. */
const READINGS: Record<string, string[]> = {
  zh: [
    'ni3 hao3, zui4 jin4 zen3 me yang4?',
    'zhe4 li3 cong2 zao3 shang5 jiu4 yi4 zhi2 zai4 xia4 yu3.',
    'you3 kong4 de shi2 hou5 zai4 duo1 gen1 wo3 shuo1 shuo1.',
    'hao3, wo3 jue2 de zhe4 ge4 zhu3 yi5 tai4 bang4 le.',
    'wo3 men5 ji3 dian3 jian4 mian4?',
    'wo3 hai2 bu4 zhi1 dao4, jin1 wan3 gao4 su4 ni3.',
    'zhen1 de xie4 xie5 ni3.',
    'ming2 tian1 jian4',
  ],
  ja: [
    'こんにちは、おげんきですか？',
    'こちらは けさから ずっと あめです。',
    'じかんが あるときに、もっと きかせてください。',
    'はい、とても いい かんがえだと おもいます。',
    'なんじに あいましょうか？',
    'まだ わからないので、こんや おつたえします。',
    'こちらこそ、ほんとうに ありがとう。',
    'また あした',
  ],
};

for (const [language, speaker] of Object.entries(SPEAKERS)) {
  const recordings = Array.from({ length: PHRASE_COUNT }, (_, position) =>
    record(speaker, READINGS[language]?.[position] ?? phraseIn(language, position)),
  );
  const file = fileURLToPath(new URL(`${language}.ogg`, import.meta.url));
  writeFileSync(file, Buffer.concat(recordings));
}

function record(speaker: string, text: string): Buffer {
  const speech = execFileSync('espeak-ng', ['-v', `${speaker}+f3`, '-s', '150', '--stdout', text]);
  const settings = '-f wav -i - -ar 48000 -ac 1 -c:a libopus -b:a 20k -application voip -f ogg -';
  const quiet = ['-loglevel', 'error', '-bitexact'];
  return execFileSync('ffmpeg', [...quiet, ...settings.split(' ')], { input: speech });
}
