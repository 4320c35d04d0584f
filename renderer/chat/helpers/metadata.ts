import { logger } from '../../core/log';
import { asRecord, finiteNumber, nonEmptyText, readName, safeJsonParse } from '../../core/net';

/** The details that a message keeps of its file or place. */
export function parseMessageMetadata(metadata: unknown): Record<string, unknown> | null {
  const text = nonEmptyText(metadata)?.trim();
  if (!text) return null;
  const value = safeJsonParse(text);
  if (value === null) logger.messaging.warn('[Mensajes] Metadatos ilegibles, se ignoran');
  return typeof value === 'object' && value !== null ? withPlainNames(asRecord(value)) : null;
}

function withPlainNames(details: Record<string, unknown>): Record<string, unknown> {
  const names = ['filename', 'original_filename'].filter((name) => nonEmptyText(details[name]));
  const plain = names.map((name) => [name, readName(details[name])]);
  return { ...details, ...Object.fromEntries(plain) };
}

/** Nothing for what says nothing, such as a size of 0. */
export function formatPositive(
  value: unknown,
  format: (positive: number) => string,
): string | undefined {
  const number = finiteNumber(value) ?? 0;
  return number > 0 ? format(number) : undefined;
}
