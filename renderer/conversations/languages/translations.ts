/** The engine says within the text that it could not translate. */
export function isFailedTranslation(value: unknown): boolean {
  return typeof value === 'string' && value.trim().toLowerCase().startsWith('[error');
}

/** The translation into one language, when there is one that says something. */
export function pickTranslation(
  translations: Record<string, string | null | undefined> | null | undefined,
  language: string,
): string | null {
  const text = translations?.[language];
  const isUsable = typeof text === 'string' && text.trim() !== '' && !isFailedTranslation(text);
  return isUsable ? text : null;
}
