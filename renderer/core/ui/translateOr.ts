import i18next, { type ParseKeys } from 'i18next';

/** For what must have words even where the texts did not load. */
export function translateOr(key: ParseKeys, fallback: string): string {
  try {
    const text: string = i18next.t(key);
    return text && text !== key ? text : fallback;
  } catch {
    return fallback;
  }
}
