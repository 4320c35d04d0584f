import i18next from 'i18next';
import { expect, it } from 'vitest';
import { formatMeetingDuration } from './formatMeetingDuration';

it.each([
  [45, '45 min'],
  [120, '2 h'],
  [90, '1 h 30 min'],
  [-5, '0 min'],
])('writes %d minutes as %s', (minutes, text) => {
  expect(formatMeetingDuration(0, minutes * 60_000)).toBe(text);
});

it.each([
  ['ar', '1 س 30 د'],
  ['ja', '1 時間 30 分'],
  ['ru', '1 ч 30 мин'],
])('writes them in the script of "%s"', (language, text) => {
  i18next.language = language;
  expect(formatMeetingDuration(0, 90 * 60_000).replace(/\s/g, ' ')).toBe(text);
});
