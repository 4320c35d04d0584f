import { formatFileSize } from '../../core/helpers';

const DAY_MS = 24 * 60 * 60 * 1000;
const SOON_DAYS = 3;

/** "1.5 MB"; empty when there is nothing to tell. */
export function formatBytes(bytes: number | null | undefined): string {
  return bytes && bytes > 0 && Number.isFinite(bytes) ? formatFileSize(bytes, { decimals: 1 }) : '';
}

export type AttachmentExpiry =
  | { estado: 'caducado' | 'sin-fecha' | 'vigente' }
  /** With the days that are left, rounded up. */
  | { estado: 'caduca-pronto'; dias: number };

/** How long the service still keeps a shared file. Its own word that the file is gone counts more. */
export function attachmentExpiry(
  expiresAt: number | null | undefined,
  now: number,
  isExpired?: boolean,
): AttachmentExpiry {
  if (isExpired) return { estado: 'caducado' };
  if (!Number.isFinite(expiresAt)) return { estado: 'sin-fecha' };
  const days = ((expiresAt as number) - now) / DAY_MS;
  if (days <= 0) return { estado: 'caducado' };
  return days > SOON_DAYS
    ? { estado: 'vigente' }
    : { estado: 'caduca-pronto', dias: Math.ceil(days) };
}
