/** Raised on the window when the screens may show what is stored. */
export const STARTUP_DONE_EVENT = 'tavio:arranque-listo';

/** Until then the signed-in screens show a skeleton. */
export let startupDone = false;

export function markStartupDone(): void {
  if (startupDone) return;
  startupDone = true;
  window.dispatchEvent(new Event(STARTUP_DONE_EVENT));
}

export function clearStartupDone(): void {
  startupDone = false;
}
