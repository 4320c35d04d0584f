import { afterEach, expect, it, vi } from 'vitest';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { MicrophoneArbiter } from '../../core/sound';
import { renderHook, signInAs } from '../../core/testing';
import { useCallsElsewhere } from './useCallsElsewhere';

afterEach(() => {
  signInAs(null);
  vi.restoreAllMocks();
});

it('mutes once for each call that the person takes up or places at another computer', async () => {
  signInAs('ana');
  const listeners = new Map<string, (payload: object) => void>();
  const on = (event: string, listener: unknown) =>
    void listeners.set(event, listener as (payload: object) => void);
  vi.spyOn(callSocketService, 'on').mockImplementation(on);
  vi.spyOn(messagingSocketService, 'on').mockImplementation(on);
  const note = vi.spyOn(MicrophoneArbiter, 'noteCallElsewhere').mockReturnValue();
  const { unmount } = await renderHook(useCallsElsewhere, true);
  const mutes = (event: string, payload: object) => {
    const before = note.mock.calls.length;
    listeners.get(event)?.(payload);
    return note.mock.calls.length - before;
  };
  const joined = 'group_call_participant_joined';
  expect([
    mutes('call_answered', { call_session_id: 'c1' }),
    mutes('group_call_started', { call_session_id: 'g1', started_by_user_id: 'ben' }),
    mutes(joined, { call_session_id: 'g1', user_id: 'eva' }),
    mutes(joined, { call_session_id: 'g1', user_id: 'ana' }),
    mutes(joined, { call_session_id: 'g1', user_id: 'ana' }),
    mutes('group_call_started', { call_session_id: 'g2', started_by_user_id: 'ana' }),
    mutes('phone_call.status', { room: 'p1', status: 'ringing' }),
    mutes('phone_call.status', { room: 'p1', status: 'active' }),
    mutes('phone_call.status', { room: 'p0', status: 'ended' }),
  ]).toEqual([1, 0, 0, 1, 0, 1, 1, 0, 0]);
  await unmount();
});
