import { expect, it, vi } from 'vitest';
import { createDropTracker } from './reconnectResync';

it.each([
  ['the first connection', [undefined], 0],
  ['a drop that the service bridged', ['drop', true], 0],
  ['a drop', ['drop', false], 1],
  ['a drop, when nobody knows whether something is missing', ['drop', undefined], 1],
  ['two drops', ['drop', false, 'drop', 'drop', false, false], 2],
])('after %s it acts as often as it must', (_name, events, times) => {
  const act = vi.fn();
  const tracker = createDropTracker(act);
  for (const event of events) {
    if (event === 'drop') tracker.alCaer();
    else tracker.alConectar(event as boolean | undefined);
  }
  expect(act).toHaveBeenCalledTimes(times);
});
