import { expect, it } from 'vitest';
import { formatTimeHM } from './dateTimeFormats';

it.each([8.7e15, -8.7e15, Number.NaN, new Date('x')])(
  'shows nothing for %s, which is no time',
  (time) => {
    expect(formatTimeHM(time, 'es')).toBe('');
  },
);
