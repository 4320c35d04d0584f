/*
 * Tests the small watchers of a call one by one: the list of people, the sound that must be
 * unlocked, the end of a meeting, its time warning, and the two hooks for changing values. Rooms
 * are fakes whose events the test sends itself, and time is faked, so nothing waits for a server
 * or a clock. Changes run inside act, so that React has settled before a result is read.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { messagingSocketService } from '../../core/sockets';
import { renderHook } from '../../core/testing';
import { FakeRoom } from '../testing/fakeRoom';
import { useFleetingValue, useTurnOnCount } from './changingValues';
import { parseTimeLimitWarning, watchMeetingEnd } from './meetingWatchers';
import { useAudioUnlock } from './useAudioUnlock';
import { useRemoteParticipants } from './useRemoteParticipants';

beforeEach(() => {
  vi.useFakeTimers();
});
// The socket service is shared by the whole module, so a spy left on it would reach into the next
// test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('lists the people of a room, and keeps the list while nobody comes or goes', async () => {
  const room = new FakeRoom();
  room.join('ana');
  room.join('translator_room#ana');
  const { shown, unmount } = await renderHook(useRemoteParticipants, room.asRoom);
  await act(async () => void room.join('tavio_ringback_1'));
  // Kept to compare the list by reference further down, not by content.
  const alone = shown.current;
  expect(alone.map(({ identity }) => identity)).toEqual(['ana']);
  // The publication makes the hook read the room again; with the same people it must keep the same
  // array.
  await act(async () => void room.remoteParticipants.get('ana')?.publish('voice'));
  expect(shown.current).toBe(alone);
  await act(async () => void room.join('ben'));
  expect(shown.current.map(({ identity }) => identity)).toEqual(['ana', 'ben']);
  await unmount();
  expect(room.listenerCount).toBe(0);
});

it('keeps the people of a room that is just reconnecting, and looks again when it is back', async () => {
  const room = new FakeRoom();
  await room.connect();
  for (const name of ['ana', 'ben']) room.join(name);
  const { shown, unmount } = await renderHook(useRemoteParticipants, room.asRoom);
  const identities = () => shown.current.map(({ identity }) => identity);
  // The people go before the state changes, as in a real reconnect. The hook waits one microtask
  // before it reads, finds 'reconnecting' and leaves its list alone.
  await act(async () => {
    for (const name of ['ana', 'ben']) room.leave(name);
    room.state = 'reconnecting';
  });
  expect(identities()).toEqual(['ana', 'ben']);
  await act(async () => {
    room.join('ben');
    room.state = 'connected';
    room.emit('reconnected');
  });
  expect(identities()).toEqual(['ben']);
  await unmount();
});

it('offers the sound again that the system has stopped, where the page mixes the voices', async () => {
  // Resuming succeeds here without changing the state, so the test alone decides when the sound
  // runs.
  const mixer = Object.assign(new EventTarget(), {
    state: 'running',
    resume: vi.fn(async () => {}),
  });
  const become = (state: string) =>
    act(async () => {
      mixer.state = state;
      mixer.dispatchEvent(new Event('statechange'));
    });
  const audioContext = mixer as unknown as AudioContext;
  const room = new FakeRoom({ webAudioMix: { audioContext } });
  const { shown } = await renderHook(useAudioUnlock, room.asRoom);
  expect(shown.current.blocked).toBe(false);
  // A telephone call has the sound: only a press brings it back.
  await become('interrupted');
  expect([shown.current.blocked, mixer.resume.mock.calls.length]).toEqual([true, 0]);
  await become('suspended');
  // 'suspended' is answered with one resume at once, but the sound stays blocked as long as the
  // state does.
  expect([shown.current.blocked, mixer.resume.mock.calls.length]).toEqual([true, 1]);
  // Set without an event, so it is the press that finds the sound running again; its own resume is
  // the second one.
  mixer.state = 'running';
  await act(() => shown.current.unlock());
  expect([shown.current.blocked, mixer.resume.mock.calls.length]).toEqual([false, 2]);
});

it('tells when this meeting ends for the person, and whether its time was up', () => {
  const listeners = new Map<string, (payload: unknown) => unknown>();
  // Keeps the listeners by event name, so the test can play the server by calling them.
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    listeners.set(event, listener as never);
  });
  const onEnd = vi.fn();
  watchMeetingEnd('m1', onEnd);
  listeners.get('meeting_ended')?.({ meeting_id: 'm2' });
  listeners.get('meeting_ended')?.({ meeting_id: 'm1', reason: 'time_limit' });
  listeners.get('meeting_participant_removed')?.({ meetingId: 'm1' });
  // The end of 'm2' leaves no call. The time limit gives true, the removal false, and both
  // spellings of the id are understood.
  expect(onEnd.mock.calls).toEqual([[true], [false]]);
});

// Negative or non-numeric seconds become 0, while a warning for another meeting gives no result at
// all.
it.each([
  [{ meeting_id: 'm1', seconds_left: 90, limit_seconds: 3600 }, 90],
  [{ meetingId: 'm1', seconds_left: -5 }, 0],
  [{ meeting_id: 'm1', seconds_left: '7' }, 0],
  [{ meeting_id: 'm2', seconds_left: 90 }, undefined],
])('reads of the warning %j that %s seconds are left', (payload, seconds) => {
  expect(parseTimeLimitWarning(payload, 'm1')?.segundosRestantes).toBe(seconds);
});

it('counts how often a flag went on', async () => {
  const { shown, rerender, unmount } = await renderHook(useTurnOnCount, true);
  const counts = [];
  for (const flag of [true, false, true, true, false, true]) {
    await rerender(flag);
    counts.push(shown.current);
  }
  // The flag is already on at the start, which doesn't count; only the two steps from false to
  // true do.
  expect(counts).toEqual([0, 0, 1, 1, 1, 2]);
  await unmount();
});

it('shows a value for its time, each new one anew', async () => {
  const { shown, rerender, unmount } = await renderHook(useCaption, 'one');
  // 'two' comes at 4 s and is still shown at 8 s, though the time of 'one' would have run out at 6
  // s. It goes at 10 s, after its own 6 s.
  await act(async () => vi.advanceTimersByTime(4000));
  await rerender('two');
  await act(async () => vi.advanceTimersByTime(4000));
  expect(shown.current).toBe('two');
  await act(async () => vi.advanceTimersByTime(2000));
  expect(shown.current).toBeNull();
  await unmount();
});

/**
 * Fixes the duration, since the hook under test is rendered with a single value.
 */
function useCaption(value: string | null) {
  return useFleetingValue(value, 6000);
}
