import { findPhrase } from '../../messaging';

/** What is said in calls. The order is also that of the recordings in the voice files. */
const PHRASES = [
  'Hola, ¿cómo estás?',
  'Aquí llueve desde esta mañana.',
  'Cuéntame más cuando tengas un rato.',
  'Sí, me parece una idea estupenda.',
  '¿A qué hora quedamos?',
  'Todavía no lo sé, te lo digo esta noche.',
  'Gracias a ti, de verdad.',
  'Hasta mañana',
];

export const PHRASE_COUNT = PHRASES.length;

/**
 * The phrase at this place of an endless conversation. A language that isn't known here marks it, and
 * somebody who hasn't told theirs is taken to speak Spanish.
 */
export function phraseIn(language: string, position: number): string {
  const phrase = PHRASES[position % PHRASE_COUNT] ?? '';
  if (language === '') return phrase;
  return findPhrase(phrase, language) ?? `[${language}] ${phrase}`;
}
