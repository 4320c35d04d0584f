import { wait } from '../../core/helpers';
import { asRecord, finiteNumber } from '../../core/net';

const ENGINE_BUSY = 'engine_busy';
const MAX_RETRIES = 3;
const DEFAULT_WAIT_MS = 5000;
const MAX_WAIT_MS = 10_000;

/**
 * Asks again for as long as the translation engine wishes, a few times, but not when the answer would
 * come after `timeMs`: nobody waits for it any more. Answers the last answer.
 */
export async function retryWhileEngineBusy(
  request: () => Promise<Response>,
  timeMs: number,
): Promise<Response> {
  const endsAtMs = Date.now() + timeMs;
  let answer = await request();
  for (let retry = 0; retry < MAX_RETRIES; retry += 1) {
    const waitMs = await busyFor(answer);
    if (waitMs === null || Date.now() + waitMs >= endsAtMs) break;
    await wait(waitMs);
    answer = await request();
  }
  return answer;
}

/** Null when the engine has answered. */
async function busyFor(answer: Response): Promise<number | null> {
  if (answer.status !== 503) return null;
  const copy = answer.clone();
  const { error, retry_after_seconds } = asRecord(await copy.json().catch(() => null));
  if (error !== ENGINE_BUSY) return null;
  const seconds = finiteNumber(retry_after_seconds) ?? 0;
  return seconds > 0 ? Math.min(seconds * 1000, MAX_WAIT_MS) : DEFAULT_WAIT_MS;
}
