/*
 * Drives watchMediaLine with a fake room and bare event targets as transports, and checks the
 * exact sequence of answers.
 */
import { expect, it } from 'vitest';
import { FakeRoom } from '../testing/fakeRoom';
import { watchMediaLine } from './watchMediaLine';

it('tells when the line of voices and pictures stops answering, and when it is back', () => {
  const room = new FakeRoom();
  const told: boolean[] = [];
  const stop = watchMediaLine(room.asRoom, (isBroken) => told.push(isBroken));
  const openLine = () => {
    const line = Object.assign(new EventTarget(), { state: 'connected' });
    const transport = { iceTransport: line };
    // Both run over the same line.
    room.emit('localTrackPublished', { track: { sender: { transport } } });
    // The second event brings a known line, which must not be followed twice.
    room.emit('trackSubscribed', { receiver: { transport } });
    return line;
  };
  const pass = (line: ReturnType<typeof openLine>, ...states: string[]) => {
    for (const state of states) {
      line.state = state;
      line.dispatchEvent(new Event('statechange'));
    }
  };
  const first = openLine();
  // Only changes are told: 'failed' after 'disconnected' and 'completed' after 'connected' add
  // nothing.
  pass(first, 'disconnected', 'failed', 'connected', 'completed');
  expect(told).toEqual([true, false]);

  pass(first, 'disconnected');
  // To connect anew, the client closes it, of which no event tells.
  first.state = 'closed';
  // Following the new line looks at all of them again; the closed one no longer counts as broken,
  // which gives the second false.
  const second = openLine();
  pass(second, 'disconnected');
  expect(told).toEqual([true, false, true, false, true]);
  stop();
  pass(second, 'connected');
  expect(told).toHaveLength(5);
});
