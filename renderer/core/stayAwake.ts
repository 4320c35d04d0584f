import { desktopApi, hasDesktop } from './desktop';

/** Each of them for itself: the end of one takes no other one's wish back. */
const reasons = new Set<object>();

/** The computer neither darkens its display nor falls asleep until the answer is called. */
export function stayAwake(): () => void {
  const reason = {};
  reasons.add(reason);
  if (reasons.size === 1) tellDesktop(true);
  return () => {
    if (reasons.delete(reason) && reasons.size === 0) tellDesktop(false);
  };
}

function tellDesktop(isAwake: boolean): void {
  // What goes on does so whatever the display does.
  if (hasDesktop()) desktopApi.pantallaDespierta?.(isAwake).catch(() => {});
}
