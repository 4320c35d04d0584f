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
