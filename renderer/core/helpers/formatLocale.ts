/** The texts are those of Portugal and Britain; the bare codes mean Brazil and America to the engine. */
const REGIONS: Record<string, string> = { en: 'en-GB', pt: 'pt-PT' };

/** The language in which dates, amounts and names are written, for those of the texts. */
export function formatLocale(language: string): string {
  return REGIONS[language] ?? language;
}
