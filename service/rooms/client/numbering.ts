import type { MediaPacket } from '../room';

/** Ticks of the media clocks in a millisecond. */
const CLOCK = { audio: 48, video: 90 };

/**
 * A receiver takes a gap in the numbers for lost packets. What follows each other on one section
 * comes from several senders, each with numbers of its own: here they become one sequence.
 */
export function createNumbering(kind: 'audio' | 'video', now = () => performance.now()) {
  let source: number | undefined;
  let sequenceOffset = 0;
  let timestampOffset = 0;
  let last = { sequenceNumber: 0, timestamp: 0, atMs: 0 };
  return {
    /** The next packet begins anew, even if it comes from the same sender. */
    startOver(): void {
      source = undefined;
    },

    number(packet: MediaPacket): { sequenceNumber: number; timestamp: number } {
      if (packet.source !== source) {
        source = packet.source;
        const pause = Math.max(1, Math.round((now() - last.atMs) * CLOCK[kind]));
        sequenceOffset = last.sequenceNumber + 1 - packet.sequenceNumber;
        timestampOffset = last.timestamp + pause - packet.timestamp;
      }
      const sequenceNumber = (packet.sequenceNumber + sequenceOffset) & 0xffff;
      const timestamp = (packet.timestamp + timestampOffset) >>> 0;
      last = { sequenceNumber, timestamp, atMs: now() };
      return { sequenceNumber, timestamp };
    },
  };
}
