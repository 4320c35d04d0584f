import { beforeEach, describe, expect, it, vi } from 'vitest';
import { languageDetection } from './index';

const detector = vi.hoisted(() => ({ detectAll: vi.fn() }));

vi.mock('tinyld', async (importOriginal) => {
  const { detectAll } = await importOriginal<typeof import('tinyld')>();
  detector.detectAll.mockImplementation(detectAll);
  return detector;
});

const candidates = (...found: [lang: string, accuracy: number][]) =>
  detector.detectAll.mockReturnValueOnce(found.map(([lang, accuracy]) => ({ lang, accuracy })));

beforeEach(() => {
  detector.detectAll.mockClear();
  vi.spyOn(console, 'warn').mockReturnValue();
});

it.each([
  ['Nos vemos mañana a las ocho', 'es'],
  ['See you tomorrow at eight', 'en'],
  ['Побачимось завтра о восьмій', 'uk'],
  ['明天八点见', 'zh'],
  ['你好', 'zh'],
  ['はい', 'ja'],
  ['네', 'ko'],
  ['  ok  ', null],
  ['👍👍👍', null],
  ['https://example.org/una-casa-verde', null],
  ['Ne vedem mâine la ora opt', null],
])('finds the language of "%s": %s', async (text, language) => {
  expect(await languageDetection.detectLanguage(text)).toBe(language);
});

describe('between languages that look alike', () => {
  it.each<[string, [string, number][], string | undefined, unknown]>([
    [
      'the sender’s',
      [
        ['es', 0.41],
        ['pt', 0.38],
      ],
      'pt',
      { language: 'pt', confidence: 0.38 },
    ],
    [
      'the likelier',
      [
        ['es', 0.5],
        ['pt', 0.38],
      ],
      'pt',
      { language: 'es', confidence: 0.5 },
    ],
    [
      'the likelier',
      [
        ['es', 0.41],
        ['pt', 0.38],
      ],
      undefined,
      { language: 'es', confidence: 0.41 },
    ],
    [
      'one that is offered',
      [
        ['ro', 0.6],
        ['it', 0.4],
      ],
      'fr',
      { language: 'it', confidence: 0.4 },
    ],
    ['the sender’s', [['es', 0.2]], 'fr', { language: 'fr', confidence: 0.7 }],
    ['none', [], 'ro', null],
    ['none', [['ro', 0.9]], undefined, null],
  ])('takes %s: %j, sender %s', async (_name, found, sender, expected) => {
    candidates(...found);
    const detected = await languageDetection.detectLanguageWithDisambiguation('Hola', sender);
    expect(detected).toEqual(expected);
  });
});

it.each([
  ['了解', 'ja', 'ja'],
  ['大丈夫！', 'zh', 'zh'],
  ['了解', 'es', 'zh'],
  ['Да', 'ru', 'ru'],
  ['لا', 'ar', 'ar'],
])('reads "%s" of a writer of %s as %s', async (text, writer, language) => {
  const detected = await languageDetection.detectLanguageWithDisambiguation(text, writer);
  expect(detected?.language).toBe(language);
});

it('judges a long text by its beginning', async () => {
  await languageDetection.detectLanguage('a'.repeat(5000));
  expect(detector.detectAll).toHaveBeenCalledWith('a'.repeat(2000));
});

it('takes a failure of the detector for an unknown language', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  detector.detectAll.mockImplementationOnce(() => {
    throw new Error('broken');
  });
  expect(await languageDetection.detectLanguage('Buenos días')).toBeNull();
});
