import { expect, it } from 'vitest';
import type { MediaPacket } from '../room';
import { createNumbering } from './numbering';

it('makes one sequence of what several senders numbered', () => {
  let nowMs = 1000;
  const numbering = createNumbering('audio', () => nowMs);
  const number = (source: number, sequenceNumber: number, timestamp: number) => {
    const numbers = numbering.number({ source, sequenceNumber, timestamp } as MediaPacket);
    if (!numbers) throw new Error('It was left out');
    return numbers;
  };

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

it('leaves nothing out where the numbers begin anew, which nobody could read on from', () => {
  const numbering = createNumbering('video');
  const number = (sequenceNumber: number) =>
    numbering.number({ source: 1, sequenceNumber, timestamp: 0 } as MediaPacket)?.sequenceNumber;
  for (let sequenceNumber = 1; sequenceNumber < 65_400; sequenceNumber++) number(sequenceNumber);
  // 300 packets are lost, which the first one after them follows without a gap.
  expect([164, 165].map(number)).toEqual([65_400, 65_401]);
  const rest = Array.from({ length: 136 }, (_, index) => number(166 + index));
  expect(rest.slice(-3)).toEqual([65_535, 0, 1]);
  // What comes late from before that place, or from the place itself, would turn the count back.
  expect([299, 300, 302].map(number)).toEqual([undefined, undefined, 2]);
});
