import { expect, it } from 'vitest';
import { FakeRoom } from '../testing/fakeRoom';
import { listenToRoom } from './mediaRoom';
import { watchMediaLine } from './watchMediaLine';

it('tells when the line of voices and pictures stops answering, and when it is back', () => {
  const room = new FakeRoom();
  const told: boolean[] = [];
  listenToRoom(
    room.asRoom,
    watchMediaLine((isGone) => told.push(isGone)),
  );
  const line = Object.assign(new EventTarget(), { state: 'connected' });
  const transport = { iceTransport: line };
  // Both run over the same line.
  room.emit('localTrackPublished', { track: { sender: { transport } } });
  room.emit('trackSubscribed', { receiver: { transport } });
  for (const state of ['disconnected', 'failed', 'connected', 'completed']) {
    line.state = state;
    line.dispatchEvent(new Event('statechange'));
  }
  expect(told).toEqual([true, false]);
});
