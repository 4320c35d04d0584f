import { type LocalTrack, Room } from 'livekit-client';
import { expect, it, vi } from 'vitest';
import { stopTracksAndDisconnect } from './mediaRoom';

it('keeps no microphone on that opens only after the room was left', async () => {
  const room = new Room();
  const { localParticipant } = room;
  const stop = vi.fn();
  const microphone = {
    kind: 'audio',
    source: 'microphone',
    mediaStreamTrack: { getSettings: () => ({}), getConstraints: () => ({}) },
    updateLoggerOptions() {},
    stop,
  };
  let open = () => {};
  localParticipant.createTracks = () =>
    new Promise((resolve) => {
      open = () => resolve([microphone as unknown as LocalTrack]);
    });
  const opened = localParticipant.setMicrophoneEnabled(true);
  await stopTracksAndDisconnect(room);
  open();
  // The client's own way out takes 15 s.
  await expect(opened).rejects.toThrow('The room was left');
  expect(stop).toHaveBeenCalled();
});
