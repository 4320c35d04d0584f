/**
 * Lets a set of listeners exist exactly while somebody needs it, however many they are. Who acquires
 * gets the way to release, which counts once.
 */
export function refCountedSubscription(setUp: () => (() => void) | undefined): () => () => void {
  let holders = 0;
  let tearDown: (() => void) | undefined;

  return function acquire() {
    if (holders === 0) tearDown = setUp();
    holders += 1;
    let isHeld = true;
    return function release() {
      if (!isHeld) return;
      isHeld = false;
      holders -= 1;
      if (holders > 0) return;
      const finish = tearDown;
      tearDown = undefined;
      finish?.();
    };
  };
}
