import i18next from 'i18next';
import { ageOfMessage } from '../../core/times';

const MINUTE_MS = 60_000;

/** How long ago it was; after a week the day. */
export function formatMessageTime(time: number): string {
  const minutes = Math.floor(ageOfMessage(time) / MINUTE_MS);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return i18next.t('time.now');
  if (hours < 1) return i18next.t('time.minutesAgo', { count: minutes });
  if (days < 1) return i18next.t('time.hoursAgo', { count: hours });
  if (days < 7) return i18next.t('time.daysAgo', { count: days });
  const date = new Date(time);
  return `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear()}`;
}

export function formatMessageTimeDetailed(time: number): string {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}
