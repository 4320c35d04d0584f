import { expect, it } from 'vitest';
import { latestOnly, whileWanted } from '.';

it('lets only the newest of overlapping requests count', async () => {
  const newest = latestOnly();
  const first = newest.run(async () => 1);
  const second = newest.run(async () => 2);
  expect([await first, await second]).toEqual([{ current: false }, { current: true, value: 2 }]);
  const left = newest.run(async () => 3);
  newest.cancel();
  expect(await left).toEqual({ current: false });
});

it('hands no answer to an effect that is over', async () => {
  const taken: number[] = [];
  const take = (value: number) => taken.push(value);
  whileWanted(Promise.resolve(1), take);
  whileWanted(Promise.resolve(2), take)();
  await Promise.resolve();
  expect(taken).toEqual([1]);
});
