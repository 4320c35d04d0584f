import { TrackType } from '@livekit/protocol';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { showFilm } from './films';
import { createParticipant, createRoom, type MediaPacket } from './room';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Pictures of these many bytes, each filled with its place in the film. */
function makeFilm(...sizes: number[]): Buffer {
  const pictures = sizes.flatMap((size, index) => {
    const header = Buffer.alloc(12);
    header.writeUInt32LE(size);
    return [header, Buffer.alloc(size, index + 1)];
  });
  return Buffer.concat([Buffer.alloc(32), ...pictures]);
}

it('shows a film over and over, and from its whole picture for who comes later', () => {
  const room = createRoom('call', { joined() {}, left() {} });
  const chloe = createParticipant({ identity: 'chloe', name: 'Chloé', isPerson: true });
  showFilm(room, chloe, makeFilm(2000, 10, 10));
  room.add(chloe);
  const [camera] = chloe.tracks.values();
  expect(camera?.info.type).toBe(TrackType.VIDEO);
  const packets: MediaPacket[] = [];
  camera?.receivers.add((packet) => packets.push(packet));

  vi.advanceTimersByTime(200);
  camera?.requestPicture();
  vi.advanceTimersByTime(100);
  const pieces = packets.map(({ payload, marker }) => [payload[0], payload[1], marker]);
  const whole = [
    [0x10, 1, false],
    [0x00, 1, true],
  ];
  expect(pieces).toEqual([...whole, [0x10, 2, true], ...whole]);

  room.remove(chloe);
  expect(vi.getTimerCount()).toBe(0);
});
