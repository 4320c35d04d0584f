import { expect, it } from 'vitest';
import { parseDrainNotice } from './drainNotice';

it.each([
  [45_000, 30_000],
  [200, 200],
  ['200', 1000],
  [0, 1000],
  [undefined, 1000],
])('comes back after the %s ms of the notice in %d', (retry_after_ms, esperarMs) => {
  const notice = parseDrainNotice({ code: 'CALL_SERVICE_DRAINING', retry_after_ms });
  expect(notice?.esperarMs).toBe(esperarMs);
});

it('takes nothing else for a notice', () => {
  for (const payload of [undefined, null, 'CALL_SERVICE_DRAINING', { retry_after_ms: 5 }]) {
    expect(parseDrainNotice(payload)).toBeNull();
  }
});
