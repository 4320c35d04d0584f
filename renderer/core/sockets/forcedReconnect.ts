import { wait } from '../helpers';

/** After each failed attempt but the last. */
const WAITS_MS = [2000, 4000];

/** Up to three attempts. Answers whether one succeeded; gives up when it is no longer wanted. */
export async function reconnectInTurns(
  connect: () => Promise<boolean>,
  isSuperseded: () => boolean,
): Promise<boolean> {
  for (const waitMs of [...WAITS_MS, null]) {
    if (isSuperseded()) return false;
    if (await connect()) return true;
    if (waitMs !== null) await wait(waitMs);
  }
  return false;
}
