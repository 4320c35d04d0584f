import type { TFunction } from 'i18next';
import { expect, it } from 'vitest';
import { formatLastSeen } from './formatLastSeen';

const t = ((key: string, { count = '' } = {}) => `${key} ${count}`.trim()) as unknown as TFunction;

it.each([
  [undefined, 'chat.neverSeen'],
  [0.5, 'time.now'],
  [59, 'time.minutesAgo 59'],
  [90, 'time.hoursAgo 1'],
  [24 * 60, 'time.daysAgo 1'],
  [30 * 24 * 60, 'time.daysAgo 30'],
])('says of somebody seen %s minutes ago "%s"', (minutes, text) => {
  const lastSeen = minutes && new Date(Date.now() - minutes * 60_000);
  expect(formatLastSeen(lastSeen || null, t)).toBe(text);
});
