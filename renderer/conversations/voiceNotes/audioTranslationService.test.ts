import { strToU8, type Zippable, zipSync } from 'fflate';
import i18next from 'i18next';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { i18nReady } from '../../core/language';
import { signInAs } from '../../core/testing';
import { audioTranslationService as service } from './audioTranslationService';

const OGG = [...'OggS'].map((letter) => letter.charCodeAt(0));
const METADATA = {
  source_audio: { transcribed_text: 'Hello' },
  source_language: 'en',
  translations: { es: 'Hola' },
  audio_files_info: {},
};
const SAVED = { success: true, filePath: '/data/translated_audio/ana/1_es.mp3' };

const saveTranslatedAudio = vi.fn();
/** What the service answers, one after the other. */
let answers: (() => Response | Promise<Response>)[];
/** What it was asked. */
let forms: FormData[];

beforeAll(async () => {
  await i18nReady;
  await i18next.changeLanguage('es');
});

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  signInAs('ana');
  answers = [];
  forms = [];
  saveTranslatedAudio.mockReset().mockResolvedValue(SAVED);
  vi.stubGlobal('desktopApi', { saveTranslatedAudio });
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    forms.push(body as FormData);
    return answers.shift()?.() ?? new Response('', { status: 500 });
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const archive = (files: Zippable) => () => new Response(new Uint8Array(zipSync(files)));
const translated = archive({
  'es.mp3': strToU8('first'),
  'fr.mp3': strToU8('second'),
  'metadata.json': strToU8(JSON.stringify(METADATA)),
});
const busy = () =>
  Response.json({ error: 'engine_busy', retry_after_seconds: 10 }, { status: 503 });

const translate = (sourceLanguage?: string, isWanted?: () => Promise<boolean>) =>
  service.translateAudio({
    isWanted,
    audioFile: new Blob(['sound']),
    sourceLanguage,
    targetLanguage: 'es',
    gender: 'female',
  });

it('brings the words, and the voice as a file', async () => {
  answers = [translated];
  const result = await translate('en');
  expect(result).toMatchObject({
    success: true,
    translatedAudioUrl: SAVED.filePath,
    metadata: METADATA,
  });
  expect(saveTranslatedAudio).toHaveBeenCalledWith(
    btoa('first'),
    expect.stringMatching(/.{36}_es\.mp3$/),
  );
  const { audio, ...fields } = Object.fromEntries(forms[0] ?? []);
  expect(audio).toMatchObject({ name: expect.stringMatching(/^audio_\d+\.wav$/), size: 5 });
  expect(fields).toEqual({ source_language: 'en', target_language: 'es', gender: 'female' });
});

it('saves no voice that nobody wants any more', async () => {
  answers = [translated];
  expect(await translate('en', async () => false)).toMatchObject({ success: false });
  expect(saveTranslatedAudio).not.toHaveBeenCalled();
});

it.each([undefined, 'unknown'])('lets the service find out the language %s', async (language) => {
  answers = [translated];
  await translate(language);
  expect(forms[0]?.has('source_language')).toBe(false);
});

describe('of an incomplete answer', () => {
  it.each([
    ['no words', { 'es.mp3': strToU8('x') }],
    ['words in a folder', { 'es.mp3': strToU8('x'), 'a/metadata.json': strToU8('{}') }],
    ['words that can not be read', { 'es.mp3': strToU8('x'), 'metadata.json': strToU8('{') }],
  ])('it keeps the voice with %s', async (_name, files) => {
    answers = [archive(files)];
    expect(await translate()).toMatchObject({ success: true, metadata: undefined });
  });

  it.each([
    ['no voice', archive({ 'metadata.json': strToU8('{}') }), 'no ha devuelto audio'],
    ['no archive', () => new Response('sorry'), 'No se pudo traducir'],
    ['a refusal', () => new Response('sorry', { status: 400 }), 'No se pudo traducir'],
    ['no connection', () => Promise.reject(new TypeError('Failed')), 'No se pudo traducir'],
  ])('it tells the person about %s', async (_name, answer, text) => {
    answers = [answer];
    expect(await translate()).toEqual({ success: false, error: expect.stringContaining(text) });
  });
});

it.each([
  ['is refused', () => Promise.resolve({ success: false, error: 'Nombre no válido' })],
  ['fails', () => Promise.reject(new Error('closed'))],
])('plays the voice from memory when its saving %s', async (_name, save) => {
  saveTranslatedAudio.mockImplementation(save);
  answers = [translated];
  const result = await translate();
  const address = result.success ? result.translatedAudioUrl : '';
  expect(address).toMatch(/^blob:/);
  const release = vi.spyOn(URL, 'revokeObjectURL');
  service.revokeBlobUrl('blob:of-somebody-else');
  service.cleanup();
  expect(release.mock.calls).toEqual([[address]]);
});

it('saves nothing for whoever has signed in meanwhile', async () => {
  answers = [
    () => {
      signInAs('ben');
      return translated();
    },
  ];
  expect(await translate()).toMatchObject({ success: false });
  expect(saveTranslatedAudio).not.toHaveBeenCalled();
});

describe('while the engine is busy', () => {
  beforeEach(() => vi.useFakeTimers());

  it.each([
    ['a fourth time', [busy, busy, busy, translated], { success: true }],
    ['no fifth time', [busy, busy, busy, busy, translated], { success: false }],
  ])('asks %s', async (_name, replies, result) => {
    answers = replies;
    const translation = translate();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await translation).toMatchObject(result);
  });

  it('gives up after a minute in all', async () => {
    const slow = async () => {
      await new Promise((resolve) => setTimeout(resolve, 25_000));
      return busy();
    };
    answers = [slow, slow, slow, slow];
    const translation = translate();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await translation).toEqual({
      success: false,
      error: expect.stringContaining('ha tardado demasiado'),
    });
  });
});

describe('the type of a note', () => {
  const send = async (bytes: number[], type: string, address = 'blob:note') => {
    const note = new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } });
    answers = [() => note, translated];
    await service.translateFromUrl(address, 'es', 'male');
    const sent = forms[1]?.get('audio') as File | undefined;
    return [sent?.type, sent?.name.replace(/^audio_\d+/, '')];
  };

  it.each([
    ['told by the service', [], 'audio/webm; codecs=opus', 'audio/webm', '.webm'],
    ['that of its first bytes', OGG, 'application/octet-stream', 'audio/ogg', '.ogg'],
    ['that of an MPEG frame', [0xff, 0xfb, 0x90], 'video/mp4', 'audio/mpeg', '.mp3'],
    ['that of an MP4 box', [0, 0, 0, 32, 102, 116, 121, 112], '', 'audio/mp4', '.m4a'],
    ['a guess', [1, 2, 3], 'application/octet-stream', 'audio/mp4', '.m4a'],
  ])('is %s', async (_name, bytes, type, sentType, extension) => {
    expect(await send([...bytes, 0], type)).toEqual([sentType, extension]);
  });

  it('may stand in its address', async () => {
    expect(await send([1], '', 'https://host/a.wav?x')).toEqual(['audio/wav', '.wav']);
  });
});

it('sends nothing without a note or a session', async () => {
  answers = [() => new Response('', { status: 404 })];
  expect(await service.translateFromUrl('blob:gone', 'es', 'male')).toMatchObject({
    success: false,
  });
  const empty = { audioFile: new Blob(), targetLanguage: 'es', gender: 'male' } as const;
  expect(await service.translateAudio(empty)).toMatchObject({ success: false });
  signInAs(null);
  expect(await translate()).toEqual({
    success: false,
    error: expect.stringContaining('Tu sesión ha caducado'),
  });
  expect(forms).toHaveLength(1);
});
