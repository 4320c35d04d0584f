/** Reaches all windows of the person: a meeting may run in one of its own. */
const CHANNEL = 'another-call-begins';

/** Whoever is in a meeting, too, is heard there no more. */
export function tellAnotherCallBegins(): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.postMessage(null);
  channel.close();
}

export function onAnotherCallBegins(listener: () => void): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = listener;
  return () => channel.close();
}
