import { afterAll, beforeAll, expect, it } from 'vitest';
import { createFaultTrials } from './trials';

let trials: Awaited<ReturnType<typeof createFaultTrials>>;

beforeAll(async () => {
  trials = await createFaultTrials();
});

afterAll(() => trials?.close());

// Each of the faults comes about in these.
it.each([1, 2, 3])(
  'lets two people hold the same messages after faults of every kind (%i)',
  async (seed) => {
    const { story, problems } = await trials.run(seed);
    expect(problems, story).toEqual([]);
  },
);
