/** "pt" for "pt-BR", "PT_br" and " pt "; nothing for what is no language code. */
export function parseLanguageCode(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  const [subtag = ''] = value.trim().toLowerCase().split(/[-_]/);
  return /^[a-z]{2,3}$/.test(subtag) ? subtag : undefined;
}

/** Leaves what is no language code as it is. */
export function normaliseLanguageCode<Value>(value: Value): Value | string {
  return parseLanguageCode(value) ?? value;
}
