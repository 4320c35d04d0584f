import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { askForPlace, offerPlace } from './windowPlace';

const neverCloses = () => () => {};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('takes silence for a page that is gone, or for a conversation that goes on there', async () => {
  const answers = [
    askForPlace('call', neverCloses),
    askForPlace('call', neverCloses, { withoutAnswer: false }),
  ];
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await Promise.all(answers)).toEqual([true, false]);
});

it('waits for a page that is still loading, and asks the person once for all who want its place', async () => {
  const first = askForPlace('call', neverCloses, { withoutAnswer: false });
  await vi.advanceTimersByTimeAsync(1000);
  let answer = (_mayGo: boolean) => {};
  const mayGo = vi.fn(
    () =>
      new Promise<boolean>((resolve) => {
        answer = resolve;
      }),
  );
  const stopOffering = offerPlace('call', mayGo);
  await vi.waitFor(() => expect(mayGo).toHaveBeenCalled());
  const second = askForPlace('call', neverCloses, { withoutAnswer: false });
  // Longer than a silent page gets: people think about it.
  await vi.advanceTimersByTimeAsync(10_000);
  answer(true);
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(mayGo).toHaveBeenCalledOnce();
  stopOffering();
});
