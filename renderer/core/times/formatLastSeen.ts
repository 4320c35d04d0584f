import type { TFunction } from 'i18next';
import { serviceNow } from './serviceClock';

const MINUTE_MS = 60_000;

/** How long ago somebody was there. */
export function formatLastSeen(lastSeen: Date | string | null | undefined, t: TFunction): string {
  if (!lastSeen) return t('chat.neverSeen');
  const minutes = Math.floor((serviceNow() - new Date(lastSeen).getTime()) / MINUTE_MS);
  const hours = Math.floor(minutes / 60);
  if (minutes < 1) return t('time.now');
  if (hours < 1) return t('time.minutesAgo', { count: minutes });
  if (hours < 24) return t('time.hoursAgo', { count: hours });
  return t('time.daysAgo', { count: Math.floor(hours / 24) });
}
