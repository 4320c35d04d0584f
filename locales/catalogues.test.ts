import { existsSync, readFileSync } from 'node:fs';
import { afterAll, describe, expect, it } from 'vitest';
import glossary from './glossary.json';
import manifest from './manifest.json';
import { catalogueFile, readCatalogue } from './readCatalogue';

/**
 * Holds the thirteen catalogues together. Each fault is one line with the language and the key.
 * `CATALOGUE=de npx vitest run locales` checks one language alone and also lists its texts that
 * equal the Spanish or English ones, for someone to look through.
 */

/** What a key's texts must keep in every language. */
interface KeyRules {
  plural?: boolean;
  /** The variables of the text without a plural suffix that stands beside the plural forms. */
  plain?: string[];
  variables?: string[];
  /** Each plural form names one of the variables instead of all. */
  eitherVariable?: boolean;
  tags?: string[];
  sameEverywhere?: boolean;
  /** The key whose text this one repeats. */
  sameAs?: string;
  /** The key of the button or tab whose label this text quotes. */
  quotes?: string;
  /** A translation may leave out the product's name. */
  nameOptional?: boolean;
  /** A link follows the text directly. */
  endsInSpace?: boolean;
  maxLength?: number;
}

interface Language {
  pluralForms: string[];
  quotationMarks: string;
  /** `_one` also serves counts such as 0 or 21, so it can't write the number in words. */
  oneServesOtherCounts?: boolean;
  withoutWordSpaces?: boolean;
  blankBeforePercent?: boolean;
  /** How the assistant's name is written, where that isn't "Tavio". */
  assistantName?: string;
}

const two = ['one', 'other'];
const languages: Record<string, Language> = {
  es: { pluralForms: two, quotationMarks: '«»', blankBeforePercent: true },
  en: { pluralForms: two, quotationMarks: '“”' },
  fr: {
    pluralForms: two,
    quotationMarks: '«»',
    oneServesOtherCounts: true,
    blankBeforePercent: true,
  },
  de: { pluralForms: two, quotationMarks: '„“', blankBeforePercent: true },
  it: { pluralForms: two, quotationMarks: '«»', blankBeforePercent: true },
  pt: {
    pluralForms: two,
    quotationMarks: '«»',
    oneServesOtherCounts: true,
    blankBeforePercent: true,
  },
  pl: { pluralForms: ['one', 'few', 'many', 'other'], quotationMarks: '„”' },
  ro: { pluralForms: ['one', 'few', 'other'], quotationMarks: '„”', blankBeforePercent: true },
  ru: {
    pluralForms: ['one', 'few', 'many', 'other'],
    quotationMarks: '«»',
    oneServesOtherCounts: true,
    blankBeforePercent: true,
    assistantName: 'Тавио',
  },
  ar: {
    pluralForms: ['zero', 'one', 'two', 'few', 'many', 'other'],
    quotationMarks: '«»',
    blankBeforePercent: true,
    assistantName: 'تافيو',
  },
  ja: { pluralForms: two, quotationMarks: '「」', withoutWordSpaces: true },
  ko: { pluralForms: two, quotationMarks: '“”‘’' },
  zh: { pluralForms: two, quotationMarks: '「」“”', withoutWordSpaces: true },
};

const rules: Record<string, KeyRules> = manifest;
const spanish = readCatalogue('es');
const english = readCatalogue('en');
const chosen = process.env.CATALOGUE ? process.env.CATALOGUE.split(',') : Object.keys(languages);

describe.each(chosen)('catalogue %s', (code) => {
  const language = languages[code];
  if (!language) throw new Error(`There is no language "${code}"`);

  if (!existsSync(catalogueFile(code))) {
    it('exists', () => {
      expect.fail(`${code}: locales/${code}.json is missing`);
    });
    return;
  }

  const texts = readCatalogue(code);
  const spanishOf = (key: string) => spanish.get(key) ?? '';

  /** Runs a check on every text and fails with one line for each fault. */
  const checkTexts = (check: (text: string, key: string, form: string) => string | false) => {
    const faults: string[] = [];
    for (const [path, text] of texts) {
      const { key, form } = splitPluralForm(path);
      const fault = check(text, key, form);
      if (fault) faults.push(`${path}: ${fault}: "${text}"`);
    }
    expectNone(code, faults);
  };

  it('holds every key once, in the order of the manifest', () => {
    expectNone(code, [...doubledKeys(code), ...keyFaults([...texts.keys()], language)]);
  });

  it('holds plain one-line texts', () => {
    checkTexts((text, key) => {
      if (!text.trim()) return 'is empty';
      const stray = text.match(
        /[^\P{Cc}]|[\u2028\u2029]|[\u061c\u200b\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff]/u,
      );
      if (stray) return `holds the invisible character ${codePoint(stray[0])}`;
      const blank = text.match(/[^\P{Zs} ]/u);
      if (blank) return `holds the blank ${codePoint(blank[0])} in place of a plain one`;
      if (/[^\P{Nd}0-9]/u.test(text)) return 'holds digits other than 0 to 9';
      const ending = rules[key]?.endsInSpace && !language.withoutWordSpaces ? ' ' : '';
      if (text !== text.trim() + ending) {
        return ending ? 'must end in one blank' : 'begins or ends in a blank';
      }
      return text.trim().length > (rules[key]?.maxLength ?? Infinity) && 'is too long';
    });
  });

  it('names the variables and tags of the Spanish text', () => {
    checkTexts((text, key, form) => {
      const variables = [...text.matchAll(/\{\{(\w+)\}\}/g)].map((match) => match[1] ?? '');
      const rest = text.replace(/\{\{\w+\}\}/g, '');
      if (/[{}]|\$t\(/.test(rest)) return 'variables are written {{name}}, without blanks';
      const tags = [...rest.matchAll(/<(\w+)>[^<>]+<\/\1>/g)].map((match) => match[1]);
      if (/[<>]/.test(rest.replace(/<(\w+)>[^<>]+<\/\1>/g, '')) || !sameSet(tags, rules[key]?.tags))
        return `must hold the tags ${rules[key]?.tags?.join(', ') ?? '(none)'}, each once`;
      return variableFault(variables, rules[key] ?? {}, form, code);
    });
  });

  it('writes the fixed texts word for word', () => {
    const glossaryText = (key: string) =>
      (glossary as Record<string, Record<string, string>>)[key]?.[code];
    checkTexts((text, key) => {
      const rule = rules[key] ?? {};
      const expected =
        glossaryText(key) ??
        (rule.sameEverywhere ? spanishOf(key) : rule.sameAs && texts.get(rule.sameAs));
      if (expected !== undefined && text !== expected) return `must be "${expected}"`;
      const quoted = rule.quotes && texts.get(rule.quotes);
      return !!quoted && !text.includes(quoted) && `must quote ${rule.quotes}, "${quoted}"`;
    });
  });

  it("keeps the product's name and the emoji at the start", () => {
    checkTexts((text, key, form) => {
      const original = spanishOf(form ? `${key}_other` : key);
      const emoji = original.match(/^\p{Extended_Pictographic}\ufe0f?/u)?.[0] ?? '';
      if (!text.startsWith(emoji)) return `must begin with ${emoji}`;
      if (!original.includes('Tavio') || rules[key]?.nameOptional) return false;
      const assistant = key.startsWith('aiCall.') && language.assistantName;
      // Polish declines the name.
      const name = assistant || (code === 'pl' ? 'Tavi' : 'Tavio');
      return !text.includes(name) && `must name ${name}`;
    });
  });

  it('gives examples that fit together', () => {
    const text = (key: string) => texts.get(key) ?? '';
    const city = text('phoneNumbers.errors.near_unknown').match(/[«“„「‘] ?(.+?) ?[»”“」’]/)?.[1];
    expect(city, `${code}: phoneNumbers.errors.near_unknown must quote a city`).toBeTruthy();
    expect(text('phoneNumbers.get.wherePlaceholder')).toContain(city);
    expect(text('phoneNumbers.phoneFormat')).toContain(
      code === 'en' ? '+447700900123' : '+34600111222',
    );
    expect(text('phoneNumbers.settings.originalVolumeValue')).toBe(
      language.blankBeforePercent ? '{{percent}} %' : '{{percent}}%',
    );
    // People type this word to confirm.
    expect(text('account.deleteAccount.theWord')).toMatch(/^[^\s\p{Lu}]+$/u);
  });

  it('follows the punctuation of the language', () => {
    checkTexts((text) => punctuationFault(text.replace(/\{\{\w+\}\}/g, 'X'), code, language));
  });

  afterAll(() => {
    if (!process.env.CATALOGUE) return;
    const originals = [code !== 'es' && spanish, code !== 'en' && english];
    for (const [path, text] of texts) {
      const same = originals.some((original) => original && original.get(path) === text);
      if (same && /\p{L}{2}/u.test(text) && !isFixed(splitPluralForm(path).key)) {
        console.info(`${code}: ${path}: same text as in Spanish or English: ${text}`);
      }
    }
  });
});

function expectNone(code: string, faults: string[]): void {
  expect(faults.map((fault) => `${code}: ${fault}`).join('\n')).toBe('');
}

/** Reading JSON drops all but the last of doubled keys, so the file then differs from its text. */
function doubledKeys(code: string): string[] {
  const text = readFileSync(catalogueFile(code), 'utf8');
  const written = text.trimEnd().split('\n');
  const read = JSON.stringify(JSON.parse(text), null, 2).split('\n');
  const line = written.findIndex((content, index) => content !== read[index]);
  return line < 0
    ? []
    : [`line ${line + 1}: doubled key, or not formatted with 2 blanks: ${written[line]?.trim()}`];
}

function keyFaults(paths: string[], language: Language): string[] {
  const expected = Object.entries(rules).flatMap(([key, rule]) => [
    ...(rule.plural && !rule.plain ? [] : [key]),
    ...(rule.plural ? language.pluralForms.map((form) => `${key}_${form}`) : []),
  ]);
  const missing = expected.filter((path) => !paths.includes(path));
  const extra = paths.filter((path) => !expected.includes(path));
  if (missing.length || extra.length) {
    return [...missing.map((path) => `${path}: missing`), ...extra.map((path) => `${path}: extra`)];
  }
  const misplaced = paths.findIndex((path, index) => path !== expected[index]);
  return misplaced < 0 ? [] : [`${paths[misplaced]}: ${expected[misplaced]} belongs here`];
}

function splitPluralForm(path: string): { key: string; form: string } {
  const [, key = path, form = ''] = path.match(/^(.+)_(zero|one|two|few|many|other)$/) ?? [];
  return rules[key]?.plural ? { key, form } : { key: path, form: '' };
}

function variableFault(
  variables: string[],
  rule: KeyRules,
  form: string,
  code: string,
): string | false {
  const allowed = (!form && rule.plain) || rule.variables || [];
  const strange = variables.find((name) => !allowed.includes(name));
  if (strange) return `there is no variable {{${strange}}}`;
  if (rule.eitherVariable) return variables.length === 0 && 'names no variable';
  const saysNumberInWords =
    (form === 'one' && !languages[code]?.oneServesOtherCounts) || form === 'zero' || form === 'two';
  const missing = allowed.find(
    (name) => !variables.includes(name) && !(name === 'count' && saysNumberInWords),
  );
  return missing !== undefined && `lacks {{${missing}}}`;
}

function punctuationFault(text: string, code: string, language: Language): string | false {
  const mark = [...text.matchAll(/[«»“”„‟「」『』"]/g)].find(
    ([character]) => !language.quotationMarks.includes(character),
  );
  if (mark) return `quotation marks are ${language.quotationMarks}, not ${mark[0]}`;
  const count = (character: string) => text.split(character).length;
  const asian = /[。．，、？！]/;
  switch (code) {
    case 'es':
      return (count('¿') !== count('?') || count('¡') !== count('!')) && 'lacks an opening ¿ or ¡';
    case 'fr':
      return (
        /(?<! )[?!;»]|(?<![ \d]):|«(?! )/.test(text) &&
        'a blank stands before ? ! : ; and inside « »'
      );
    case 'ar':
      return /[,;?]/.test(text) && 'the marks are ، ؛ ؟';
    case 'ja':
    case 'zh':
      return (
        /[,;?!]|(?<!\.)\.(?= |$)/.test(text) &&
        `the marks are ${code === 'ja' ? '、。？！' : '，。？！；'}`
      );
    case 'ro':
      return /[şţŞŢ]/.test(text) && 'the letters are ș and ț, with a comma below';
    default:
      return asian.test(text) && 'holds full-width marks';
  }
}

function isFixed(key: string): boolean {
  return !!rules[key]?.sameEverywhere || key in glossary;
}

function sameSet(some: (string | undefined)[], others: string[] = []): boolean {
  return [...some].sort().join() === [...others].sort().join();
}

function codePoint(character: string): string {
  return `U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}`;
}
