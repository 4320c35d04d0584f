import type { PublishedTrack } from '../room';
import type { Recording } from './recordings';

const PACKET_MS = 20;
/** Opus always counts 48 ticks in a millisecond. */
const PACKET_TICKS = PACKET_MS * 48;
const DECIBELS_DOWN = 20;
/** Above the numbers that the packets of clients can have. */
let nextSource = 2 ** 32;

/** Says a recorded phrase on a track, at the pace of speech. Answers how to stop it. */
export function play(recording: Recording, track: PublishedTrack): () => void {
  const source = nextSource++;
  const startMs = performance.now();
  let position = 0;
  const timer = setInterval(() => {
    // A busy computer wakes us late: what is due by now goes out together.
    while (position * PACKET_MS <= performance.now() - startMs) {
      const payload = recording[position];
      if (!payload) return clearInterval(timer);
      track.send({
        source,
        sequenceNumber: position,
        timestamp: position * PACKET_TICKS,
        marker: position === 0,
        payload,
        decibelsDown: DECIBELS_DOWN,
      });
      position += 1;
    }
  }, PACKET_MS);
  return () => clearInterval(timer);
}
