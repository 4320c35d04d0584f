import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { noticeStore } from '../../core/notices';
import { renderHook } from '../../core/testing';
import { FakeRoom } from '../testing/fakeRoom';
import type { RoomSession } from './roomSession';
import { type MeetingRoomOptions, useMeetingRoom } from './useMeetingRoom';

vi.mock('livekit-client', () => ({ Room: FakeRoom }));

const rooms = FakeRoom.opened;

const SESSION = {
  livekitUrl: 'wss://localhost:7443',
  token: 'token',
  participants: [{ identity: 'ana', displayName: 'Ana', language: 'fr' }],
} as RoomSession;
const DUPLICATE_IDENTITY = 2;
const SERVER_SHUTDOWN = 3;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  rooms.length = 0;
});

async function open(session = SESSION, changes: Partial<MeetingRoomOptions> = {}) {
  const options = {
    listenLanguage: 'es',
    translationActive: true,
    microphone: true,
    camera: true,
    onMediaOff: vi.fn(),
    onMediaStays: vi.fn(),
    onConnectionFailed: vi.fn(),
    onReconnected: vi.fn(),
    ...changes,
  };
  const screen = await renderHook(
    ({ session, options }: { session: RoomSession; options: MeetingRoomOptions }) =>
      useMeetingRoom(session, options),
    {
      session,
      options,
    },
  );
  await act(() => vi.waitFor(() => expect(screen.shown.current.phase).not.toBe('connecting')));
  return { ...screen, options, meeting: () => screen.shown.current };
}

describe('a meeting', () => {
  it('is joined with microphone and camera, and left with its screen', async () => {
    const { meeting, unmount } = await open();
    const [room] = rooms as [FakeRoom];
    expect(meeting()).toMatchObject({ phase: 'joined', busyMedia: new Set() });
    expect(room.localParticipant.onAir).toEqual(['audio', 'video']);
    room.join('ana', 'voice');
    await vi.waitFor(() => expect(room.heard()).toEqual({ ana: 0.1 }));
    await unmount();
    expect([room.state, room.localParticipant.onAir, room.heard()]).toEqual([
      'disconnected',
      [],
      {},
    ]);
  });

  it.each([
    [DUPLICATE_IDENTITY, 'replaced'],
    [SERVER_SHUTDOWN, 'dropped'],
  ])('that ends with the reason %d is %s', async (reason, phase) => {
    const { meeting, unmount } = await open();
    await act(async () => rooms[0]?.emit('disconnected', reason));
    expect(meeting().phase).toBe(phase);
    await unmount();
  });

  it('goes on without a microphone that fails, and says so', async () => {
    vi.spyOn(FakeRoom.prototype, 'connect').mockImplementation(async function (this: FakeRoom) {
      this.localParticipant.setMicrophoneEnabled = () => Promise.reject(new Error('refused'));
    });
    const { meeting, options, unmount } = await open();
    expect(meeting().phase).toBe('joined');
    expect(rooms[0]?.localParticipant.onAir).toEqual(['video']);
    expect(options.onMediaOff).toHaveBeenCalledWith('microphone');
    expect(noticeStore.getState().aviso?.mensaje).toContain('No hemos podido usar tu micrófono');
    await unmount();
  });

  it('heeds who wants it otherwise while a device opens', async () => {
    const opened: Record<string, () => void> = {};
    vi.spyOn(FakeRoom.prototype, 'connect').mockImplementation(async function (this: FakeRoom) {
      const { localParticipant: me } = this;
      for (const device of ['setMicrophoneEnabled', 'setCameraEnabled'] as const) {
        const change = me[device].bind(me);
        vi.spyOn(me, device).mockImplementationOnce(async (enabled) => {
          await new Promise<void>((resolve) => {
            opened[device] = resolve;
          });
          await change(enabled);
        });
      }
    });
    const { options, rerender, unmount } = await open();
    const [room] = rooms as [FakeRoom];
    const want = (microphone: boolean, camera: boolean) =>
      rerender({ session: SESSION, options: { ...options, microphone, camera } });
    await want(false, true);
    await act(async () => opened.setMicrophoneEnabled?.());
    expect(room.localParticipant.onAir).toEqual([]);
    // The camera still opens, and the microphone doesn't wait for it.
    await want(true, true);
    expect(room.localParticipant.onAir).toEqual(['audio']);
    await want(false, false);
    expect(room.localParticipant.onAir).toEqual([]);
    await act(async () => opened.setCameraEnabled?.());
    expect(room.localParticipant.onAir).toEqual([]);
    expect(options.onMediaOff).not.toHaveBeenCalled();
    await unmount();
  });

  it('opens a device once more whose way into the room broke', async () => {
    vi.spyOn(FakeRoom.prototype, 'connect').mockImplementation(async function (this: FakeRoom) {
      const broken = Object.assign(new Error('timed out'), { name: 'ConnectionError' });
      vi.spyOn(this.localParticipant, 'setCameraEnabled').mockRejectedValueOnce(broken);
    });
    const { options, unmount } = await open();
    await vi.waitFor(() => expect(rooms[0]?.localParticipant.onAir).toEqual(['audio', 'video']));
    expect(options.onMediaOff).not.toHaveBeenCalled();
    await unmount();
  });

  it('shows a device as off that was unplugged', async () => {
    const { options, unmount } = await open();
    const [room] = rooms as [FakeRoom];
    await act(async () => {
      room.emit('trackMuted', { source: 'microphone' }, room.join('ana'));
      room.emit('trackMuted', { source: 'camera' }, room.localParticipant);
    });
    expect(options.onMediaOff).toHaveBeenCalledExactlyOnceWith('camera');
    await unmount();
  });

  it.each(['signalReconnecting', 'reconnecting'])('tells of a break (%s)', async (event) => {
    const { meeting, unmount } = await open();
    await act(async () => rooms[0]?.emit(event));
    expect(meeting().isReconnecting).toBe(true);
    await act(async () => rooms[0]?.emit('reconnected'));
    expect(meeting().isReconnecting).toBe(false);
    await unmount();
  });

  it('turns the microphone on again when a reconnection lost it', async () => {
    const { options, unmount } = await open();
    const [room] = rooms as [FakeRoom];
    await room.localParticipant.setMicrophoneEnabled(false);
    await act(async () => room.emit('reconnected'));
    expect(room.localParticipant.onAir).toContain('audio');
    expect(options.onReconnected).toHaveBeenCalledOnce();
    await unmount();
  });

  it('says so when a reconnection lost the microphone for good', async () => {
    const { options, unmount } = await open();
    const [room] = rooms as [FakeRoom];
    await room.localParticipant.setMicrophoneEnabled(false);
    const broken = Object.assign(new Error('timed out'), { name: 'ConnectionError' });
    vi.spyOn(room.localParticipant, 'setMicrophoneEnabled')
      .mockRejectedValueOnce(broken)
      .mockRejectedValueOnce(new Error('in use'));
    await act(async () => room.emit('reconnected'));
    expect(options.onMediaOff).not.toHaveBeenCalled();
    await act(async () => room.emit('reconnected'));
    expect(options.onMediaOff).toHaveBeenCalledExactlyOnceWith('microphone');
    await unmount();
  });

  it('that can not be joined says so', async () => {
    const session = { ...SESSION, livekitUrl: 'wss://room.example' };
    const { meeting, options, unmount } = await open(session);
    expect([meeting().phase, rooms]).toEqual(['failed', []]);
    expect(options.onConnectionFailed).toHaveBeenCalledWith(new Error('SERVIDOR_DE_SALA_AJENO'));
    await unmount();
  });

  it('gives way to the next one, also while it is joined', async () => {
    let goOn = () => {};
    const connect = vi.spyOn(FakeRoom.prototype, 'connect');
    const { meeting, options, rerender, unmount } = await open();
    connect.mockImplementationOnce(async function (this: FakeRoom) {
      await new Promise<void>((resolve) => {
        goOn = resolve;
      });
      this.state = 'connected';
    });
    await rerender({ session: { ...SESSION }, options });
    await vi.waitFor(() => expect(rooms).toHaveLength(2));
    await rerender({ session: { ...SESSION }, options });
    await act(async () => goOn());
    await act(() => vi.waitFor(() => expect(meeting().phase).toBe('joined')));
    expect(rooms.map(({ state }) => state)).toEqual(['disconnected', 'disconnected', 'connected']);
    expect(meeting().room).toBe(rooms[2]);
    await unmount();
  });
});
