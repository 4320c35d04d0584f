import { isWindowActive } from './isWindowActive';

/** At the end of a session the desktop ends one program after another, and each window has the keyboard for a moment. */
const A_LOOK_MS = 1000;

/** Tells when somebody has come back to this window and looks at it, and when they no longer do. */
export function followLook(tell: (isLooking: boolean) => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const follow = () => {
    if (isWindowActive()) {
      timer ??= setTimeout(tell, A_LOOK_MS, true);
      return;
    }
    clearTimeout(timer);
    timer = undefined;
    tell(false);
  };
  window.addEventListener('focus', follow, { signal });
  window.addEventListener('blur', follow, { signal });
  document.addEventListener('visibilitychange', follow, { signal });
  return () => {
    listening.abort();
    clearTimeout(timer);
  };
}
