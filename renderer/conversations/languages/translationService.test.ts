import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeService, signInAs } from '../../core/testing';
import { getAutoTranslateTarget, pickTranslation, setPreferredLanguageGetter } from './index';
import { translationService } from './translationService';

const CALL = 'POST /translate';
const translated = { body: { translations: { en: 'Hello' } } };
const busy = (retry_after_seconds?: unknown) => ({
  status: 503,
  body: { error: 'engine_busy', retry_after_seconds },
});

let service: ReturnType<typeof fakeService>;

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  service = fakeService();
  signInAs('ana');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('asks for one language', async () => {
  service.replies[CALL] = translated;
  expect(await translationService.translateText(' Hola ', 'es', 'en')).toBe('Hello');
  expect(service.requests).toEqual([
    {
      call: CALL,
      authorization: 'Bearer token-of-ana',
      body: { text: 'Hola', source_language: 'es', target_languages: 'en' },
    },
  ]);
});

it('asks nobody for what needs no translation, or can have none', async () => {
  expect(await translationService.translateText('', 'es', 'es')).toBe('');
  expect(await translationService.translateText('  ', 'es', 'en')).toBeNull();
  expect(await translationService.translateText('Hola', '', 'en')).toBeNull();
  signInAs(null);
  expect(await translationService.translateText('Hola', 'es', 'en')).toBeNull();
  expect(service.requests).toEqual([]);
});

it.each([
  ['a refusal', { status: 400 }, 'unsupported'],
  ['no translation', { body: { translations: { fr: 'Bonjour' } } }, 'unsupported'],
  [
    'the engine’s own complaint',
    { body: { translations: { en: ' [ERROR] no engine' } } },
    'unsupported',
  ],
  ['a failure of the service', { status: 500 }, 'failed'],
  ['no answer', 'no answer', 'failed'],
] as const)('leaves a text as it is after %s', async (_name, reply, reason) => {
  service.replies[CALL] = reply;
  expect(await translationService.translateText('Hola', 'es', 'en')).toBeNull();
  expect(await translationService.translate('Hola', 'es', 'en')).toEqual({ ok: false, reason });
});

describe('while the engine is busy', () => {
  it.each([
    [2, 2000],
    [undefined, 5000],
    [0, 5000],
  ])('waits as long as it asks for: %s s', async (seconds, waitMs) => {
    const replies = [busy(seconds), translated];
    service.replies[CALL] = () => replies.shift() ?? 'no answer';
    const translation = translationService.translateText('Hola', 'es', 'en');
    await vi.advanceTimersByTimeAsync(waitMs - 1);
    expect(service.count(CALL)).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(await translation).toBe('Hello');
  });

  it('asks four times at most', async () => {
    service.replies[CALL] = busy(1);
    const translation = translationService.translateText('Hola', 'es', 'en');
    await vi.advanceTimersByTimeAsync(4000);
    expect(await translation).toBeNull();
    expect(service.count(CALL)).toBe(4);
  });

  it.each([30, 6])('gives up after ten seconds in all, for good: %s s', async (seconds) => {
    service.replies[CALL] = busy(seconds);
    const translation = translationService.translateText('Hola', 'es', 'en');
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await translation).toBeNull();
    const asked = service.count(CALL);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(service.count(CALL)).toBe(asked);
  });
});

it('picks a translation only when it says something', () => {
  const translations = { en: 'Hello', fr: '  ', de: '[error]', it: null };
  const picked = ['en', 'fr', 'de', 'it', 'pt'].map((code) => pickTranslation(translations, code));
  expect(picked).toEqual(['Hello', null, null, null, null]);
});

it('translates into the profile’s language, else into that of the screens', () => {
  localStorage.setItem('@user_language', 'fr');
  setPreferredLanguageGetter(() => 'de');
  expect(getAutoTranslateTarget()).toBe('de');
  setPreferredLanguageGetter(() => undefined);
  expect(getAutoTranslateTarget()).toBe('fr');
  localStorage.clear();
  expect(getAutoTranslateTarget()).toBeNull();
});
