import { afterEach, expect, it, vi } from 'vitest';
import { wait } from '../helpers';
import { renewSessionSignal } from '../session/sessionSignal';
import { type WishOptions, wish } from './wishes';

/** Keeps what it was told, and answers only when it is told to. */
function slowService() {
  const told: string[] = [];
  const waiting: ((answer: string) => void)[] = [];
  const tell = (value: string) => (options: WishOptions) => {
    told.push(options.keepalive ? `${value} (goodbye)` : value);
    return new Promise<string>((resolve) => waiting.push(resolve));
  };
  const answer = async () => {
    waiting.shift()?.('done');
    await wait(0);
  };
  return { told, tell, answer };
}

afterEach(() => vi.useRealTimers());

it('sends wishes about one field one after the other, and of those that wait the newest', async () => {
  const { told, tell, answer } = slowService();
  const answers = ['10:00', '11:00', '12:00', '13:00'].map((time) => wish('time', tell(time)));
  void wish('title', tell('Lunch'));
  expect(told).toEqual(['10:00', 'Lunch']);
  await answer();
  expect(told).toEqual(['10:00', 'Lunch', '13:00']);
  await answer();
  await answer();
  expect(await Promise.all(answers)).toEqual([undefined, undefined, undefined, 'done']);
});

it('ends the repeats of an older wish', async () => {
  const ends: boolean[] = [];
  const older = wish('answer', async ({ repeatUntil }) => {
    await new Promise((resolve) => repeatUntil?.addEventListener('abort', resolve));
    ends.push(true);
    throw new Error('no answer');
  });
  const newer = wish('answer', async () => 'no');
  await expect(older).rejects.toThrow('no answer');
  expect(ends).toEqual([true]);
  expect(await newer).toBe('no');
});

it('waits for the end of a held key', async () => {
  vi.useFakeTimers();
  const { told, tell } = slowService();
  for (const time of ['10:00', '10:15', '10:30']) {
    void wish('held', tell(time), { quietMs: 400 });
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(400);
  expect(told).toEqual(['10:30']);
});

it.each([
  ['the page goes', () => dispatchEvent(new Event('pagehide'))],
  [
    'the application ends',
    () => dispatchEvent(Object.assign(new Event('quitting'), { waitUntil() {} })),
  ],
  ['the person signs out', renewSessionSignal],
])('sends what still waits when %s, and nothing after that', async (_name, leave) => {
  const { told, tell, answer } = slowService();
  const answers = ['fr', 'de', 'es'].map((language) => wish('language', tell(language)));
  leave();
  expect(told).toEqual(['fr', 'es (goodbye)']);
  await answer();
  expect(await Promise.all(answers)).toEqual([undefined, undefined, undefined]);
  expect(told).toHaveLength(2);
  leave();
  expect(told).toHaveLength(2);
});
