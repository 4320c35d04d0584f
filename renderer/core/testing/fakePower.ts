/** Stands in for what the desktop tells of the computer's sleep, and of lines that have died. */
export function fakePower() {
  const forSleep = new Set<() => void>();
  const forWaking = new Set<() => void>();
  return {
    system: { onSystemSuspended: listenIn(forSleep), onSystemResumed: listenIn(forWaking) },
    fallAsleep: () => tell(forSleep),
    /** It tells the same where the computer goes out by another network. */
    wakeUp: () => tell(forWaking),
    countListeners: () => forSleep.size + forWaking.size,
  };
}

function listenIn(listeners: Set<() => void>) {
  return (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
}

function tell(listeners: Set<() => void>): void {
  for (const listener of [...listeners]) listener();
}
