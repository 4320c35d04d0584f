import { asList } from '../../core/net';

/** How a field of the service's answers is read. */

export function toText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function toOptionalText(value: unknown): string | null {
  return toText(value) || null;
}

export function toNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

/** Null when the list holds none. */
export function toTexts(value: unknown): string[] | null {
  const texts = asList(value).filter((text): text is string => toText(text) !== '');
  return texts.length > 0 ? texts : null;
}

/** Without the entries that `parse` refuses. */
export function toRecords<Item>(value: unknown, parse: (entry: unknown) => Item | null): Item[] {
  return asList(value).flatMap((entry) => parse(entry) ?? []);
}

/** The value where it is one of the known words. */
export function toOneOf<Word extends string>(words: readonly Word[], value: unknown): Word | null {
  return words.find((word) => word === value) ?? null;
}
