import { asRecord } from './json';

/** The first of the fields that holds something. */
export function readText(fields: Record<string, unknown>, ...names: string[]): string | undefined {
  const texts = names.map((name) => toText(fields[name]));
  return texts.find((text) => text);
}

export function readTime(fields: Record<string, unknown>, ...names: string[]): Date | undefined {
  const time = new Date(readText(fields, ...names) ?? Number.NaN);
  return Number.isNaN(time.getTime()) ? undefined : time;
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function toText(value: unknown): string | undefined {
  if (typeof value === 'string') return value;
  if (typeof value === 'number') return String(value);
  // A column of the service's database that may be empty.
  const { Valid: isSet, String: text, Time: time } = asRecord(value);
  return isSet === true ? toText(text ?? time) : undefined;
}
