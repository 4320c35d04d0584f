import type { PostProcessorModule } from 'i18next';

/**
 * Inside Arabic text the parts of "+34 600 111 222" or "@ana" would change places. This keeps every
 * such run as it is read, whether it was put in or stands in the catalogue.
 */
export function isolateLatin(text: string): string {
  return text.replace(LATIN_RUN, (run) =>
    run.startsWith('<') || /^[0-9A-Za-z]+$/.test(run) ? run : `\u2066${run}\u2069`,
  );
}

/** Tags of rich texts are matched first, so that they stay whole. */
const LATIN_RUN = /<\/?\w+>|[@+]?[0-9A-Za-z](?:[0-9A-Za-z .:@_+/-]*[0-9A-Za-z])?/g;

export const latinIsolator: PostProcessorModule = {
  type: 'postProcessor',
  name: 'isolateLatin',
  process: (text, _key, _options, translator) =>
    typeof text === 'string' && translator.language === 'ar' ? isolateLatin(text) : text,
};
