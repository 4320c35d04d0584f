/*
 * Checks how language codes are reduced and chosen, with plain objects that have just the fields
 * the functions read, so no room is needed.
 */
import { describe, expect, it } from 'vitest';
import { dataPacket } from '../dataPacket';
import { readDeclaration, spokenLanguageOf, targetLanguages } from './languages';

const person = (identity: string, language: string, attributes = {}) => ({
  identity,
  spokenLanguage: language,
  listenLanguage: language,
  attributes,
});

it('translates into what the others listen to, but not into what is spoken', () => {
  const [ana, bea, cai, dan, eva] = [
    person('ana', 'es'),
    person('bea', 'en-GB'),
    person('cai', 'en'),
    person('dan', 'ES'),
    person('eva', ''),
  ];
  // "en-GB" and "en" both become "en", which is listed once. "ES" becomes "es", Ana's own
  // language, and the empty one gives no code at all.
  expect(targetLanguages(ana, [ana, bea, cai, dan, eva])).toEqual(['en']);
  expect(targetLanguages(bea, [ana, bea, cai])).toEqual(['es']);
  expect(targetLanguages(ana, [ana])).toEqual([]);
});

it('takes the spoken language from the attributes before the pass', () => {
  expect(spokenLanguageOf(person('ana', 'es'))).toBe('es');
  expect(spokenLanguageOf(person('ana', 'es', { spokenLanguage: 'pt-BR' }))).toBe('pt');
  // "../.." doesn't begin with letters and yields no code, so the attribute is passed over and the
  // pass decides.
  expect(spokenLanguageOf(person('ana', 'es', { language: '../..' }))).toBe('es');
});

describe('a declaration', () => {
  const declaration = { type: 'language_declaration', identity: 'ana', language: 'de-AT' };
  it.each([
    ['is read', 'tavio.language', declaration, 'de'],
    ['counts only on its topic', 'tavio.transcript', declaration, undefined],
    ['is no request', 'tavio.language', { ...declaration, type: 'language_request' }, undefined],
    ['names a language', 'tavio.language', { ...declaration, language: 7 }, undefined],
  ])('%s', (_, topic, payload, language) => {
    // "de-AT" is cut to "de"; the number 7 becomes the text "7", which has no letters to match.
    expect(readDeclaration(dataPacket({ topic, payload }))).toBe(language);
  });
});
