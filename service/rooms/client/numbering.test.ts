import { expect, it } from 'vitest';
import type { MediaPacket } from '../room';
import { createNumbering } from './numbering';

it('makes one sequence of what several senders numbered', () => {
  let nowMs = 1000;
  const numbering = createNumbering('audio', () => nowMs);
  const number = (source: number, sequenceNumber: number, timestamp: number) =>
    numbering.number({ source, sequenceNumber, timestamp } as MediaPacket);

  const first = number(1, 65_535, 2 ** 32 - 960);
  nowMs += 20;
  // The sender's own numbers begin again at zero, and a lost packet stays a gap.
  expect(number(1, 1, 960)).toEqual({
    sequenceNumber: (first.sequenceNumber + 2) & 0xffff,
    timestamp: (first.timestamp + 1920) >>> 0,
  });
  const last = number(1, 2, 1920);

  nowMs += 500;
  const other = number(2, 30_000, 7);
  expect(other).toEqual({
    sequenceNumber: last.sequenceNumber + 1,
    timestamp: last.timestamp + 500 * 48,
  });

  nowMs += 100;
  numbering.startOver();
  expect(number(2, 40_000, 7)).toEqual({
    sequenceNumber: other.sequenceNumber + 1,
    timestamp: other.timestamp + 100 * 48,
  });
});
