import { nonEmptyText } from '../../core/net';

/** The client's name for it: it says nothing about the device. */
export const CONNECTION_BROKE = 'ConnectionError';

export function errorName(error: unknown): string {
  const name = (error as { name?: unknown } | null | undefined)?.name;
  return nonEmptyText(name) ?? 'Error';
}
