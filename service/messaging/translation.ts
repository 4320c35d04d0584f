/*
 * Translates texts with the fixed table of phrases and offers that as a call for signed-in users.
 * Each target language is handled on its own, and one unknown language refuses the whole request.
 */
import { isLanguage } from '../configuration';
import { ok, type Router, refuse, textOf } from '../http';
import { findPhrase } from './phrases';

/** Emojis, links and numbers are the same in every language. */
const hasWords = (text: string) => /\p{L}/u.test(text.replace(/https?:\/\/\S+/g, ''));

/** A whole text that the table knows, or one whose sentences it all knows, is translated. */
export function translate(text: string, language: string): string {
  if (!hasWords(text)) return text;
  const whole = findPhrase(text, language);
  if (whole) return whole;
  // Splits into sentences with their closing marks. For 'en', 'Hola! Gracias a ti, de verdad.'
  // becomes 'Hello' plus its '!', and 'Thank you, really.', which brings its own full stop. One
  // unknown sentence is enough to return the whole text unchanged behind '[en]'.
  const sentences = [...text.matchAll(/([^.!?。！？]+)([.!?。！？]*)/g)];
  const translated = sentences.map(([, sentence = '', end]) => {
    const phrase = findPhrase(sentence, language);
    return phrase && (/\p{P}$/u.test(phrase) ? phrase : phrase + end);
  });
  const isKnown = translated.length > 0 && translated.every((sentence) => sentence !== undefined);
  return isKnown ? translated.join(' ') : `[${language}] ${text}`;
}

export function addTranslationCalls(router: Router): void {
  router.signedIn('POST', '/api/translate', async ({ readJson }) => {
    const body = await readJson();
    const text = textOf(body.text);
    const languages = [body.target_languages].flat().map(textOf);
    if (!text || !languages.every(isLanguage)) return refuse(400, 'MISSING_REQUIRED_FIELD');
    const source = textOf(body.source_language);
    const translations = languages.map((language) => [
      language,
      language === source ? text : translate(text, language),
    ]);
    return ok({ translations: Object.fromEntries(translations) });
  });
}
