import { useSyncExternalStore } from 'react';

/** Not while the window is minimised or closed to the tray. */
export function useIsPageVisible(): boolean {
  return useSyncExternalStore(watchPage, () => document.visibilityState === 'visible');
}

function watchPage(onChange: () => void): () => void {
  document.addEventListener('visibilitychange', onChange);
  return () => document.removeEventListener('visibilitychange', onChange);
}
