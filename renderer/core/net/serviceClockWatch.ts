import { API_CONFIGURATION } from '../constants';
import { apiClient } from './apiClient';
import { hasAnswer } from './apiResult';

const LOOK_EVERY_MS = 1000;
/** Smaller steps are the system's own corrections. */
const JUMP_MS = 2000;

/**
 * Asks the service for its time when this computer's clock was set: the known difference between the two
 * no longer holds. A sleep looks the same, since `performance.now()` stands still then, so that the jump
 * itself says nothing of the new one. Watches until the answer is called.
 */
export function watchServiceClock(): () => void {
  const timeBeforePage = () => Date.now() - performance.now();
  let known = timeBeforePage();
  let isAsking = false;
  const timer = setInterval(async () => {
    const present = timeBeforePage();
    if (isAsking || !navigator.onLine || Math.abs(present - known) < JUMP_MS) return;
    isAsking = true;
    const isKnown = await askServiceClock();
    isAsking = false;
    if (isKnown) known = present;
  }, LOOK_EVERY_MS);
  return () => clearInterval(timer);
}

/** Every answer tells the time. Answers whether there was one. */
export async function askServiceClock(): Promise<boolean> {
  return hasAnswer(await apiClient.get(API_CONFIGURATION, { requireAuth: false }));
}
