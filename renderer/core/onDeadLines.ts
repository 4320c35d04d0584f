import { desktopApi, hasDesktop } from './desktop';

/**
 * Hears when whatever is open to a service has died, though it doesn't look it: the computer has slept, or
 * goes out by another network than before. A browser can't tell.
 */
export function onDeadLines(listener: () => void): () => void {
  const stopHearing = hasDesktop() ? desktopApi.system?.onSystemResumed(listener) : undefined;
  return () => stopHearing?.();
}
