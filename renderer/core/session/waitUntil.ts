import { wait } from '../helpers';

const LOOK_AGAIN_AFTER_MS = 50;

/** Answers whether it came true in time. */
export async function waitUntil(isTrue: () => boolean, atMostMs: number): Promise<boolean> {
  for (let waitedMs = 0; !isTrue(); waitedMs += LOOK_AGAIN_AFTER_MS) {
    if (waitedMs >= atMostMs) return false;
    await wait(LOOK_AGAIN_AFTER_MS);
  }
  return true;
}
