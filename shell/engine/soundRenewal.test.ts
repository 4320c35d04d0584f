import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DevToolsSession } from './devTools';
import { createSoundRenewal, type SoundRenewal } from './soundRenewal';

vi.mock('node:timers/promises', () => ({
  setTimeout: (timeMs: number) => new Promise((resolve) => setTimeout(resolve, timeMs)),
}));

/** The engine's processes; the one for sound starts anew when somebody asks for devices. */
let processes: { type: string; id: number }[];
const ended: number[] = [];
const tellWindows = vi.fn();
let renewSound: SoundRenewal;

beforeEach(() => {
  vi.useFakeTimers();
  ended.length = 0;
  tellWindows.mockReset();
  processes = [
    { type: 'browser', id: 11 },
    { type: 'audio.mojom.AudioService', id: 12 },
  ];
  vi.spyOn(process, 'kill').mockImplementation((id) => {
    ended.push(id);
    setTimeout(() => {
      processes = processes.map((one) => (one.id === id ? { ...one, id: id + 1 } : one));
    }, 50);
    return true;
  });
  const send = async () => ({ processInfo: processes });
  renewSound = createSoundRenewal(() => ({ send }) as unknown as DevToolsSession, tellWindows);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** As a page does: it looks again where that is worth it. */
async function look(findsSound = false): Promise<void> {
  if ((await renewSound('list')) && !findsSound) await renewSound('again');
}
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

it('waits for a server that is starting, and answers all who ask meanwhile once it is done', async () => {
  const asked = [renewSound('list')];
  await pass(0.9);
  asked.push(renewSound('list'));
  expect(ended).toEqual([]);
  await pass(0.11);
  expect([ended, tellWindows.mock.calls.length]).toEqual([[12], 0]);
  await pass(0.1);
  expect(await Promise.all(asked)).toEqual([true, true]);
  expect([ended, tellWindows.mock.calls.length]).toEqual([[12], 1]);
});

it('tries half as often after the first times in vain, and as often as at first once it has helped', async () => {
  const beganAt = performance.now();
  const endedAt: number[] = [];
  vi.mocked(process.kill).mockImplementation(() => {
    endedAt.push(Math.round((performance.now() - beganAt) / 1000));
    processes = processes.slice(0, 1);
    setTimeout(() => processes.push({ type: 'audio.mojom.AudioService', id: 13 }), 100);
    return true;
  });
  const askFor = async (seconds: number) => {
    for (let second = 0; second < seconds; second += 1) {
      void look();
      await pass(1);
    }
    return endedAt.splice(0);
  };
  expect(await askFor(120)).toEqual([1, 12, 33, 74, 115]);
  // It waits no longer for who turns a microphone on.
  await pass(7);
  for (const search of ['list', 'microphone'] as const) {
    void renewSound(search);
    await pass(2);
    expect(endedAt.splice(0)).toEqual(search === 'list' ? [] : [130]);
  }
  await pass(869);
  void look(true);
  await pass(12);
  expect(await askFor(13)).toEqual([1001, 1013, 1024]);
});

it('tells no window where the engine has no process of its own for sound', async () => {
  processes = processes.slice(0, 1);
  const asked = renewSound('list');
  await pass(1);
  await asked;
  expect([ended, tellWindows.mock.calls]).toEqual([[], []]);
});
