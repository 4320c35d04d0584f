import type { RTCDataChannel, RTCPeerConnection } from 'werift';

const RELIABLE = '_reliable';
const LOSSY = '_lossy';
/** What is sent before the channel is open waits, but not without end. */
const MAX_WAITING = 200;
/** A client that doesn't read its packets mustn't fill our memory. */
const MAX_UNREAD_BYTES = 8 * 1024 * 1024;

/** The data channels of a connection. Packets always go out on the reliable one. */
export function createDataLine(peer: RTCPeerConnection, receive: (message: Buffer) => void) {
  let reliable: RTCDataChannel | undefined;
  const waiting: Buffer[] = [];
  peer.onDataChannel.subscribe((channel) => {
    if (channel.label === RELIABLE) {
      reliable = channel;
      for (const message of waiting.splice(0)) channel.send(message);
    } else if (channel.label !== LOSSY) return;
    channel.onMessage.subscribe((message) => receive(Buffer.from(message)));
  });
  return {
    send(message: Buffer): void {
      if (reliable?.readyState !== 'open') {
        if (waiting.length < MAX_WAITING) waiting.push(message);
      } else if (reliable.bufferedAmount < MAX_UNREAD_BYTES) reliable.send(message);
    },
  };
}
