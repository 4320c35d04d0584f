import { logger } from '../../core/log';
import { asRecord, safeJsonParse } from '../../core/net';

/** The details that a message keeps of its file or place. */
export function parseMessageMetadata(metadata: unknown): Record<string, unknown> | null {
  const text = nonEmptyText(metadata)?.trim();
  if (!text) return null;
  const value = safeJsonParse(text);
  if (value === null) logger.messaging.warn('[Mensajes] Metadatos ilegibles, se ignoran');
  return typeof value === 'object' && value !== null ? asRecord(value) : null;
}

export function nonEmptyText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined;
}

export function finiteNumber(value: unknown): number | undefined {
  return Number.isFinite(value) ? (value as number) : undefined;
}

/** Nothing for what says nothing, such as a size of 0. */
export function formatPositive(
  value: unknown,
  format: (positive: number) => string,
): string | undefined {
  const number = finiteNumber(value) ?? 0;
  return number > 0 ? format(number) : undefined;
}
