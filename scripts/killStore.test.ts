import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { createStoreTrials } from './killStore';

let trials: Awaited<ReturnType<typeof createStoreTrials>>;

beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  trials = await createStoreTrials(20_000);
}, 60_000);

afterAll(() => {
  trials.remove();
  vi.restoreAllMocks();
});

it('finds every message after the process was killed', async () => {
  const kills = await Promise.all([1, 2, 3, 4, 5, 6].map(trials.kill));
  for (const { last, problem } of kills) {
    expect(last, 'the process had begun').not.toBe('');
    expect(problem).toBe('');
  }
}, 60_000);

it.each([
  ['new', 1000],
  ['plain', 1000],
  ['old', 1000],
] as const)(
  'finds every message after the disk was full (%s)',
  async (start, limitKib) => {
    const { last, problem } = await trials.runOutOfRoom(start, limitKib);
    expect(last).toMatch(/^failed .*(disk|EFBIG|full)/);
    expect(problem).toBe('');
  },
  60_000,
);
