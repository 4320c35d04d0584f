import { desktopApi, hasDesktop } from './desktop';

const TICK_MS = 1000;
/** A service keeps the place of who has gone silent for about as long. Less is a short break. */
const SHORTEST_SLEEP_MS = 20_000;
/** Browsers let the timers of a hidden tab run this rarely. */
const HIDDEN_TICK_MS = 60_000;

/** Hears when the computer goes to sleep, or at the latest once it is awake again; of one sleep perhaps twice. */
export function onSleep(listener: () => void): () => void {
  const stopHearing = hasDesktop() ? desktopApi.system?.onSystemSuspended(listener) : undefined;
  const stopComparing = hasDesktop() ? compareClocks(listener) : heedLateTimers(listener);
  return () => {
    stopComparing();
    stopHearing?.();
  };
}

/** The engine's own clock stands still in a sleep. On a computer that is only busy, both go on. */
function compareClocks(listener: () => void): () => void {
  const lead = () => Date.now() - performance.now();
  let last = lead();
  const timer = setInterval(() => {
    const gained = lead() - last;
    last = lead();
    if (gained > SHORTEST_SLEEP_MS) listener();
  }, TICK_MS);
  return () => clearInterval(timer);
}

/** In some browsers no clock stands still in a sleep. */
function heedLateTimers(listener: () => void): () => void {
  let lastTick = Date.now();
  let wasHidden = document.hidden;
  const timer = setInterval(() => {
    const passed = Date.now() - lastTick;
    const isHidden = wasHidden || document.hidden;
    lastTick = Date.now();
    wasHidden = document.hidden;
    if (passed > SHORTEST_SLEEP_MS + (isHidden ? HIDDEN_TICK_MS : 0)) listener();
  }, TICK_MS);
  return () => clearInterval(timer);
}
