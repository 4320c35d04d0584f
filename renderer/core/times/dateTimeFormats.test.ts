import { afterEach, expect, it, vi } from 'vitest';
import { formatTimeHM } from './dateTimeFormats';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

it.each([8.7e15, -8.7e15, Number.NaN, new Date('x')])(
  'shows nothing for %s, which is no time',
  (time) => {
    expect(formatTimeHM(time, 'es')).toBe('');
  },
);

it('follows the computer into another time zone, and back', () => {
  const noon = Date.UTC(2026, 9, 8, 12);
  vi.useFakeTimers({ toFake: ['Date'] });
  const shown = ['Europe/Madrid', 'America/Bogota', 'Europe/Madrid'].map((zone, minute) => {
    vi.stubEnv('TZ', zone);
    vi.setSystemTime(noon + minute * 60_000);
    return formatTimeHM(noon, 'es');
  });
  expect(shown).toEqual(['14:00', '07:00', '14:00']);
});
