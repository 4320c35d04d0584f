/** The engine notices a headset that has gone only when a page asks which devices there are. */
const LOOK_EVERY_MS = 2000;

/** Tells again and again which devices the computer has, until the answer is called. */
export function watchDevices(look: (devices: MediaDeviceInfo[]) => void): () => void {
  const ask = () =>
    navigator.mediaDevices?.enumerateDevices?.().then(
      (devices) => isWatched && look(devices),
      () => {},
    );
  let isWatched = true;
  const timer = setInterval(ask, LOOK_EVERY_MS);
  void ask();
  return () => {
    isWatched = false;
    clearInterval(timer);
  };
}
