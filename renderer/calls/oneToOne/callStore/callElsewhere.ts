/** Reaches all windows of the person: each has a store of its own. */
const CHANNEL = 'call-goes-on-elsewhere';

/**
 * For a call that the person has taken up at another device. The main window, which sees only that the
 * call's own one closes, would end it there.
 */
export function tellCallGoesOnElsewhere(callSessionId: string): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.postMessage(callSessionId);
  channel.close();
}

export function onCallGoesOnElsewhere(listener: (callSessionId: string) => void): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = ({ data }) => listener(data);
  return () => channel.close();
}
