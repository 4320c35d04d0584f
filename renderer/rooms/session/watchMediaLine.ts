import type { Room } from 'livekit-client';
import { listenToRoom } from './mediaRoom';

const GONE: RTCIceTransportState[] = ['disconnected', 'failed'];

/**
 * Tells when voices and pictures no longer come through, and when they do again, until the answer is
 * called. The client itself notices a dead line only after half a minute, in which nobody would know why
 * it is quiet.
 */
export function watchMediaLine(room: Room, tell: (isBroken: boolean) => void): () => void {
  const watching = new AbortController();
  const lines = new Set<RTCIceTransport>();
  let isComingBack = false;
  let isBroken = false;
  const look = ({ isNews = false } = {}) => {
    const wasBroken = isBroken;
    isBroken = isComingBack || [...lines].some(({ state }) => GONE.includes(state));
    if (isNews || isBroken !== wasBroken) tell(isBroken);
  };
  const follow = (transport: RTCDtlsTransport | null | undefined) => {
    const line = transport?.iceTransport;
    if (!line || lines.has(line)) return;
    lines.add(line);
    line.addEventListener('statechange', () => look(), { signal: watching.signal });
    // It may stand already, and the one whose place it takes was closed without a word.
    look();
  };
  const heedClient = (comesBack: boolean) => () => {
    isComingBack = comesBack;
    look({ isNews: true });
  };
  const stopListening = listenToRoom(room, {
    reconnecting: heedClient(true),
    // All that the client says as long as the network is gone but looks well to the engine.
    signalReconnecting: heedClient(true),
    reconnected: heedClient(false),
    localTrackPublished: ({ track }) => follow(track?.sender?.transport),
    trackSubscribed: ({ receiver }) => follow(receiver?.transport),
  });
  return () => {
    stopListening();
    watching.abort();
  };
}
