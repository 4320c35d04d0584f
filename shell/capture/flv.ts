import { CAPTURE_PACKET } from './protocol';

const FILE_HEADER_LENGTH = 13;
const TAG_HEADER_LENGTH = 11;
/** Kind of picture, kind of packet, and three bytes of time. */
const VIDEO_HEADER_LENGTH = 5;
/** Each tag is followed by its own length. */
const TAG_END_LENGTH = 4;

const VIDEO_TAG = 9;

/**
 * Takes a stream of H.264 in FLV framing piece by piece, and hands on each packet as soon as it is
 * complete, as the message that the page gets.
 */
export function createFlvSplitter(onMessage: (message: Buffer) => void): (piece: Buffer) => void {
  let rest: Buffer = Buffer.alloc(0);
  let toSkip = FILE_HEADER_LENGTH;

  return (piece) => {
    rest = rest.length > 0 ? Buffer.concat([rest, piece]) : piece;
    if (toSkip > 0) {
      if (rest.length < toSkip) return;
      rest = rest.subarray(toSkip);
      toSkip = 0;
    }
    while (rest.length >= TAG_HEADER_LENGTH) {
      const dataEnd = TAG_HEADER_LENGTH + rest.readUIntBE(1, 3);
      if (rest.length < dataEnd + TAG_END_LENGTH) return;
      if (rest[0] === VIDEO_TAG) {
        const message = toMessage(rest.subarray(TAG_HEADER_LENGTH, dataEnd));
        if (message) onMessage(message);
      }
      rest = rest.subarray(dataEnd + TAG_END_LENGTH);
    }
  };
}

function toMessage(data: Buffer): Buffer | null {
  const [picture = 0, packet] = data;
  let kind: number;
  if (packet === 0) kind = CAPTURE_PACKET.config;
  else if (packet !== 1)
    return null; // tells the end and holds nothing
  else kind = picture >> 4 === 1 ? CAPTURE_PACKET.key : CAPTURE_PACKET.delta;
  return Buffer.concat([Buffer.from([kind]), data.subarray(VIDEO_HEADER_LENGTH)]);
}
