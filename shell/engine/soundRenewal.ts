import { setTimeout as wait } from 'node:timers/promises';
import type { DevToolsSession } from './devTools';

/** The sound server may only just be starting. */
const PATIENCE_MS = 1000;
const SHORTEST_PAUSE_MS = 10_000;
/** The server may come back at any time, and a call rings for a minute only. */
const LONGEST_PAUSE_MS = 40_000;
const LOOK_EVERY_MS = 20;

/** Called by who finds no sound device at all. Answers whether it is worth looking again. */
export type SoundRenewal = (isSecondLook: boolean) => Promise<boolean>;

/**
 * After a restart of the computer's sound server the engine's process for sound keeps its dead line to it, as
 * does one that was there before the server. Once ended it starts anew by itself.
 */
export function createSoundRenewal(
  engine: () => DevToolsSession | undefined,
  onRenewed: () => void,
): SoundRenewal {
  let renewing: Promise<boolean> | undefined;
  let pausesUntilMs = Number.NEGATIVE_INFINITY;
  /** The next pause, if it was in vain. */
  let longerPauseMs = SHORTEST_PAUSE_MS;
  let hasHelped = true;

  async function renew(): Promise<boolean> {
    if (hasHelped) longerPauseMs = SHORTEST_PAUSE_MS;
    hasHelped = true;
    try {
      await wait(PATIENCE_MS);
      if (await endSoundProcess(engine())) onRenewed();
      return true;
    } finally {
      pausesUntilMs = performance.now() + SHORTEST_PAUSE_MS;
      renewing = undefined;
    }
  }

  return async (isSecondLook) => {
    // A computer may have no sound at all.
    if (isSecondLook && hasHelped && !renewing) {
      hasHelped = false;
      pausesUntilMs = performance.now() + longerPauseMs;
      longerPauseMs = Math.min(2 * longerPauseMs, LONGEST_PAUSE_MS);
    }
    if (!renewing && performance.now() < pausesUntilMs) return false;
    renewing ??= renew();
    return renewing;
  };
}

/** Some engines have none. */
async function endSoundProcess(engine: DevToolsSession | undefined): Promise<boolean> {
  const find = async () => {
    const answer = await engine?.send('SystemInfo.getProcessInfo');
    return answer?.processInfo.find(({ type }) => type === 'audio.mojom.AudioService')?.id;
  };
  const id = await find();
  if (!id) return false;
  process.kill(id, 'SIGKILL');
  // Until it has noticed, the engine goes on asking the old one.
  while ((await find()) === id) await wait(LOOK_EVERY_MS);
  return true;
}
