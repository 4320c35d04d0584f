import { act, StrictMode } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { create } from 'zustand';
import texts from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { markTokenRestored } from '../../../core/session';
import { callSocketService } from '../../../core/sockets';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../../core/testing';
import { askForPlace } from '../../../core/windowPlace';
import type { useLiveKitRoom } from '../../../rooms';
import { callStore, NO_CALL } from '../callStore';
import { CallScreen } from '.';

type Media = ReturnType<typeof useLiveKitRoom>;
type Options = Parameters<typeof useLiveKitRoom>[0];

/** The room, and who is in it. */
const room = vi.hoisted(() => ({ connect: vi.fn(), disconnect: vi.fn(), options: {} as Options }));
const inRoom = create(() => ({ people: [] as string[] }));
vi.mock('../../../rooms', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  useLiveKitTracks: () => {},
  useLiveKitRoom(options: Options) {
    room.options = options;
    const remoteParticipants = inRoom(({ people }) => people).map((identity) => ({ identity }));
    return { ...room, remoteParticipants, isMicrophoneEnabled: true } as unknown as Media;
  },
}));

const DUPLICATE_IDENTITY = 2;
const closeWindow = vi.fn(async () => ({ success: true }));
let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;

const say = (event: 'call_answered' | 'call_ended' | 'call_translation_stopped') =>
  act(async () => {
    Reflect.get(callSocketService, 'bus').emit(event, { call_session_id: 'S1' });
  });
const fill = (...people: string[]) => act(async () => inRoom.setState({ people }));
const pass = (timeMs: number) => act(() => vi.advanceTimersByTimeAsync(timeMs));
const endings = () => service.count('POST /calls/end');

beforeAll(async () => void (await i18nReady));
beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('desktopApi', {
    pantallaDespierta: async () => true,
    callWindow: { isCallWindow: async () => true, close: closeWindow },
  });
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/end'] = {};
  room.connect.mockResolvedValue(true);
  room.disconnect.mockResolvedValue(undefined);
  callStore.setState({
    ...NO_CALL,
    callState: 'ringing',
    callType: 'audio',
    callDirection: 'outgoing',
    callSessionId: 's1',
    calleeId: 'ben',
    calleeUsername: 'ben',
    liveKitToken: 'key',
    liveKitRoomUrl: 'wss://room.invalid',
  });
  const stop = callStore.getState().setupSocketListeners({ rings: false });
  screen = await openScreen(<CallScreen />, StrictMode);
  return stop;
});
afterEach(async () => {
  await screen.unmount();
  callStore.getState().resetCall();
  inRoom.setState({ people: [] });
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

it('joins the room once the call is answered, and counts the time from the first person there', async () => {
  expect(screen.text()).toContain(texts.call.ringing);
  await say('call_answered');
  await say('call_answered');
  expect(room.connect.mock.calls).toEqual([['wss://room.invalid', 'key']]);
  await fill('translator_r#ben');
  expect(screen.text()).toContain(texts.call.connecting);
  await fill('translator_r#ben', 'ben');
  await pass(2000);
  expect(screen.text()).toContain(`${texts.call.inCall}00:02`);
});

it.each([
  ['this person hangs up', () => screen.press(texts.call.endCall), 1],
  ['the service says so', () => say('call_ended'), 0],
  // As the main window does at once.
  ['the window forgets it', () => act(async () => callStore.getState().resetCall()), 0],
  [
    'nobody else is left',
    async () => {
      await fill('translator_r#ben');
      expect(screen.text()).toContain(texts.call.reconnecting);
      await pass(10_000);
    },
    1,
  ],
])('ends once when %s', async (_cause, end, told) => {
  await say('call_answered');
  await fill('ben');
  await end();
  expect(room.disconnect).toHaveBeenCalled();
  expect(screen.text()).toContain(texts.call.callEnded);
  // The service tells everybody, and the other side leaves.
  await say('call_ended');
  await fill();
  expect(closeWindow).not.toHaveBeenCalled();
  await pass(1500);
  expect([closeWindow.mock.calls.length, endings()]).toEqual([1, told]);
  expect(screen.text()).toContain('ben');
});

it.each([
  ['rings', true],
  ['was answered', false],
])('gives way to a call that is accepted while this one %s: %s', async (_state, rings) => {
  if (!rings) await say('call_answered');
  expect(await act(() => askForPlace('call', () => () => {}))).toBe(rings);
  expect(endings()).toBe(rings ? 1 : 0);
});

it('is over as soon as the service says so, or would refuse its window to the next call', async () => {
  const shown: unknown[] = [];
  const observer = new MutationObserver((changes) => {
    shown.push(...changes.map(({ oldValue }) => oldValue));
  });
  observer.observe(screen.container, { subtree: true, characterDataOldValue: true });
  await say('call_ended');
  observer.disconnect();
  expect(shown).toEqual([texts.call.ringing]);
  expect(screen.text()).toContain(texts.call.callEnded);
});

it('waits for somebody who comes back, and as long as its own connection is gone', async () => {
  await say('call_answered');
  await fill('ben');
  await fill();
  await pass(9000);
  await fill('ben');
  await pass(10_000);
  await act(async () => room.options.onConnectionQualityChanged?.('reconnecting'));
  await fill();
  await pass(10_000);
  expect(screen.text()).toContain(texts.call.reconnecting);
  expect([room.disconnect.mock.calls.length, endings()]).toEqual([0, 0]);
});

it('shows nobody speaking whose voice no longer reaches the room, however much one says', async () => {
  const speaking = texts.call.isSpeaking.replace('{{name}}', '');
  await say('call_answered');
  await fill('ben');
  await act(async () => {
    room.options.onOtherSpeakingChanged?.(true);
    Reflect.get(callSocketService, 'bus').emit('remote_user_speaking', {
      call_session_id: 's1',
      is_speaking: true,
    });
  });
  expect(screen.text()).toContain(speaking);
  for (const _ownWords of [1, 2, 3]) {
    await act(async () => room.options.onOtherSpeakingChanged?.(false));
    expect(screen.text()).toContain(speaking);
    await pass(700);
  }
  expect(screen.text()).not.toContain(speaking);
  await act(async () => room.options.onOtherSpeakingChanged?.(true));
  expect(screen.text()).toContain(speaking);
});

it('ends when its room is closed while it reconnects', async () => {
  await say('call_answered');
  await fill('ben');
  await act(async () => {
    room.options.onConnectionQualityChanged?.('reconnecting');
    room.options.onDisconnected?.();
  });
  await pass(2000);
  expect([screen.text().includes(texts.call.callEnded), endings()]).toEqual([true, 1]);
});

it('does not hang up what the person has taken up at another device', async () => {
  await say('call_answered');
  await fill('ben');
  await act(async () => room.options.onDisconnected?.(DUPLICATE_IDENTITY));
  expect(screen.text()).toContain(texts.call.callEnded);
  await vi.waitFor(() => expect(callStore.getState().callState).toBe('idle'));
  await screen.unmount();
  expect(endings()).toBe(0);
});

it('no longer speaks of a translation that has stopped', async () => {
  await act(async () => callStore.setState({ translationEnabled: true }));
  await say('call_answered');
  await fill('ben');
  expect(screen.text()).toContain(texts.call.waitingTranslation);
  await say('call_translation_stopped');
  expect(screen.text()).not.toContain(texts.call.waitingTranslation);
  expect(screen.text()).toContain(texts.call.inCall);
});

it('leaves nobody alone in a room that can not be joined', async () => {
  room.connect.mockResolvedValue(false);
  await say('call_answered');
  expect([screen.text().includes(texts.common.error), endings()]).toEqual([true, 1]);
});
