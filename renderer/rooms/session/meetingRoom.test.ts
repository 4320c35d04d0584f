import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { renderHook } from '../../core/testing';
import { FakeRoom } from '../testing/fakeRoom';
import { OwnDevices } from './ownDevices';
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
    devices: new OwnDevices({ microphone: true, camera: true }, { onTrouble: vi.fn() }),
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
    expect(meeting()).toMatchObject({ phase: 'joined' });
    await vi.waitFor(() => expect(room.localParticipant.onAir).toEqual(['audio', 'video']));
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

  it.each(['signalReconnecting', 'reconnecting'])('tells of a break (%s)', async (event) => {
    const { meeting, options, unmount } = await open();
    await act(async () => rooms[0]?.emit(event));
    expect(meeting().isReconnecting).toBe(true);
    await act(async () => rooms[0]?.emit('reconnected'));
    expect(meeting().isReconnecting).toBe(false);
    expect(options.onReconnected).toHaveBeenCalledOnce();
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
