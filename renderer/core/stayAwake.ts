import { desktopApi, hasDesktop } from './desktop';

/** Each of them for itself: the end of one takes no other one's wish back. */
const reasons = new Set<object>();

/** The computer, or the phone, neither darkens its display nor falls asleep until the answer is called. */
export function stayAwake(): () => void {
  const reason = {};
  reasons.add(reason);
  if (reasons.size === 1) keepDisplayOn(true);
  return () => {
    if (reasons.delete(reason) && reasons.size === 0) keepDisplayOn(false);
  };
}

function keepDisplayOn(isOn: boolean): void {
  // What goes on does so whatever the display does.
  if (hasDesktop()) desktopApi.pantallaDespierta?.(isOn).catch(() => {});
  else if (isOn) {
    askBrowser();
    // It takes the lock back whenever the page is hidden.
    document.addEventListener('visibilitychange', askBrowser);
  } else {
    document.removeEventListener('visibilitychange', askBrowser);
    void lock?.then((held) => held?.release());
    lock = undefined;
  }
}

let lock: Promise<WakeLockSentinel | undefined> | undefined;

function askBrowser(): void {
  if (!document.hidden) lock = navigator.wakeLock?.request('screen').catch(() => undefined);
}
