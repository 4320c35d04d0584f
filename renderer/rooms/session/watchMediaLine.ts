import type { RoomEventCallbacks } from 'livekit-client';

const GONE: RTCIceTransportState[] = ['disconnected', 'failed'];

/**
 * Tells when the connection that carries voices and pictures no longer answers, and when it does again.
 * The client itself notices it only after half a minute, in which nobody would know why it is quiet.
 */
export function watchMediaLine(tell: (isGone: boolean) => void): Partial<RoomEventCallbacks> {
  const lines = new Set<RTCIceTransport>();
  let isGone = false;
  const look = () => {
    const wasGone = isGone;
    isGone = [...lines].some(({ state }) => GONE.includes(state));
    if (isGone !== wasGone) tell(isGone);
  };
  const follow = (transport: RTCDtlsTransport | null | undefined) => {
    const line = transport?.iceTransport;
    if (!line || lines.has(line)) return;
    lines.add(line);
    line.addEventListener('statechange', look);
    // It may stand already, and the one whose place it takes was closed without a word.
    look();
  };
  return {
    localTrackPublished: ({ track }) => follow(track?.sender?.transport),
    trackSubscribed: ({ receiver }) => follow(receiver?.transport),
  };
}
