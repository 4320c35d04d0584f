import type { MediaPacket } from '../room';

/** Ticks of the media clocks in a millisecond. */
const CLOCK = { audio: 48, video: 90 };

/**
 * A receiver takes a gap in the numbers for lost packets. What follows each other on one section
 * comes from several senders, each with numbers of its own: here they become one sequence.
 *
 * Where the numbers begin anew, after 65,535, none may be missing or come late: what is sent would
 * be encrypted as if they hadn't, and nobody could read it any more.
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

    /** Nothing for a packet that comes too late to be sent. */
    number(packet: MediaPacket): { sequenceNumber: number; timestamp: number } | undefined {
      if (packet.source !== source) {
        source = packet.source;
        const pause = Math.max(1, Math.round((now() - last.atMs) * CLOCK[kind]));
        sequenceOffset = last.sequenceNumber + 1 - packet.sequenceNumber;
        timestampOffset = last.timestamp + pause - packet.timestamp;
      }
      const timestamp = (packet.timestamp + timestampOffset) >>> 0;
      let sequenceNumber = (packet.sequenceNumber + sequenceOffset) & 0xffff;
      const step = (sequenceNumber - last.sequenceNumber) & 0xffff;
      const isLate = step === 0 || step > 0x8000;
      if (isLate) {
        const isOfThisRound = sequenceNumber > 0 && sequenceNumber < last.sequenceNumber;
        return isOfThisRound ? { sequenceNumber, timestamp } : undefined;
      }
      if (sequenceNumber < last.sequenceNumber) {
        sequenceOffset -= step - 1;
        sequenceNumber = (last.sequenceNumber + 1) & 0xffff;
      }
      last = { sequenceNumber, timestamp, atMs: now() };
      return { sequenceNumber, timestamp };
    },
  };
}
