import { asList, asTexts } from '../../core/net';

/** Null when the list holds none. */
export function toTexts(value: unknown): string[] | null {
  const texts = asTexts(value);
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
