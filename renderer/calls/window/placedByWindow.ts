import type { LostRequest } from '../api';

/** What has become of the call that its own window places, of which no other window knows. */
export type PlacedByWindow =
  /** None where it was refused, or is over. */
  | { callSessionId: string | null }
  /** No answer has come, and it may ring all the same. */
  | { lost: LostRequest };

const CHANNEL = 'call-placed-by-window';

/** To the main window, which ends what this one leaves behind. */
export function tellPlacedByWindow(placed: PlacedByWindow): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.postMessage(placed);
  channel.close();
}

export function onPlacedByWindow(listener: (placed: PlacedByWindow) => void): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = ({ data }) => listener(data);
  return () => channel.close();
}
