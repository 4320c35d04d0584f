/** Whether the person looks at this window: it shows and has the keyboard. */
export function isWindowActive(): boolean {
  if (typeof document === 'undefined') return true;
  return document.visibilityState === 'visible' && document.hasFocus();
}
