import type { PostProcessorModule } from 'i18next';

/**
 * Inside Arabic text the parts of "+34 600 111 222" or "@ana" would change places. This keeps every
 * such run as it is read, whether it was put in or stands in the catalogue.
 */
export function isolateLatin(text: string): string {
  return text.replace(LATIN_RUN, (run) => (STAYS_AS_IT_IS.test(run) ? run : `\u2066${run}\u2069`));
}

/** For what is put into a sentence, and must not change the direction or the order of its words. */
export function isolateText(text: string): string {
  return `\u2068${text}\u2069`;
}

/** With the accents that stand for themselves; those of other scripts would tear Arabic words. */
const LETTER = '[0-9\\p{Script=Latin}\\u0300-\\u036F]';

/** A tag of a rich text, a plain word, or an address, which a copied mark at its end would break. */
const STAYS_AS_IT_IS = new RegExp(`^(?:<.*|${LETTER}+|\\w+://.*)$`, 'u');

/** Tags and addresses are matched first, so that they stay whole. */
const LATIN_RUN = new RegExp(
  `</?\\w+>|\\w+://\\S+|[@+]?${LETTER}(?:(?:${LETTER}|[ .:@_+/'’-])*${LETTER})?`,
  'gu',
);

export const latinIsolator: PostProcessorModule = {
  type: 'postProcessor',
  name: 'isolateLatin',
  process: (text, _key, _options, translator) =>
    typeof text === 'string' && translator.language === 'ar' ? isolateLatin(text) : text,
};
