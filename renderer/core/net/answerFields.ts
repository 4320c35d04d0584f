import { asRecord } from './json';

/** The fields of an answer of the service, which wraps some answers in `data`. */
export function answerFields(body: unknown): Record<string, unknown> {
  const fields = asRecord(body);
  return fields.data ? asRecord(fields.data) : fields;
}

/** What a refusal says to the person, and not its codes. */
export function refusalWords(refusal: unknown): string | undefined {
  const { message, error } = asRecord(refusal);
  return asTexts([message, error]).find((text) => /[^\w-]/.test(text.trim()));
}

/** The first of the fields that says something. Ids may also come as numbers. */
export function readText(fields: Record<string, unknown>, ...names: string[]): string | undefined {
  const texts = names.map((name) => toText(fields[name]));
  return texts.find((text) => text?.trim());
}

export function readTime(fields: Record<string, unknown>, ...names: string[]): Date | undefined {
  const time = new Date(readText(fields, ...names) ?? Number.NaN);
  return Number.isNaN(time.getTime()) ? undefined : time;
}

export function nonEmptyText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined;
}

/** Without the blanks around it; nothing when there is no more. */
export function trimmedText(value: unknown): string | undefined {
  return nonEmptyText(value)?.trim() || undefined;
}

/** Marks that turn the direction of a text make "exe.pdf" of a program's name, or one person of another. */
const DIRECTION_MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/** The name of a file or a person, as others have chosen it. */
export function readName(value: unknown): string | undefined {
  return nonEmptyText(value)?.replace(DIRECTION_MARKS, '') || undefined;
}

export function finiteNumber(value: unknown): number | undefined {
  return Number.isFinite(value) ? (value as number) : undefined;
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Of a list only the objects: a gap in it is not to cost the rest. */
export function asRecords(value: unknown): Record<string, unknown>[] {
  return asList(value).filter((entry) => asRecord(entry) === entry) as Record<string, unknown>[];
}

/** Without the entries that are none. */
export function asTexts(value: unknown): string[] {
  return asList(value).flatMap((entry) => nonEmptyText(entry) ?? []);
}

function toText(value: unknown): string | undefined {
  if (typeof value === 'string') return value;
  if (typeof value === 'number') return String(value);
  // A column of the service's database that may be empty.
  const { Valid: isSet, String: text, Time: time } = asRecord(value);
  return isSet === true ? toText(text ?? time) : undefined;
}
