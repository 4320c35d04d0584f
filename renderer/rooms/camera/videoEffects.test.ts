import type { Room, TrackProcessor } from 'livekit-client';
import { act } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { noticeStore } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { renderHook } from '../../core/testing';
import type { BackgroundMode, BackgroundProcessorFactory } from './backgroundProcessor';
import { useVideoEffects } from './useVideoEffects';

/** What happened to processors, in its order. */
let events: string[];
/** Answers how a switch goes. */
let onSwitch: (mode: BackgroundMode) => Promise<void>;
let failLater: (reason: unknown) => void;

let isSupported: boolean;

const factory: BackgroundProcessorFactory = {
  supported: () => isSupported,
  async makeProcessor(onFailure) {
    failLater = onFailure;
    events.push('made');
    return {
      name: 'fake',
      init: async () => {},
      restart: async () => {},
      destroy: async () => void events.push('destroyed'),
      async switchTo(mode) {
        await onSwitch(mode);
        const { pathname = '' } = 'imagePath' in mode ? new URL(mode.imagePath) : {};
        events.push(`${mode.mode}${pathname}${'blurRadius' in mode ? ` ${mode.blurRadius}` : ''}`);
      },
    };
  },
};

class FakeCamera {
  readonly source = 'camera';
  private processor: TrackProcessor<never> | undefined;
  isSent = true;
  isMuted = false;
  async mute() {
    events.push(this.processor ? 'off while covered' : 'off');
    this.isMuted = true;
  }
  getProcessor = () => this.processor;
  async pauseUpstream() {
    this.isSent = false;
  }
  async resumeUpstream() {
    this.isSent = true;
  }
  async setProcessor(processor: TrackProcessor<never>) {
    events.push(this.isSent ? 'drawn in sight' : 'drawn unseen');
    this.processor = processor;
  }
  async stopProcessor() {
    this.processor = undefined;
  }
}

function createRoom(camera?: FakeCamera) {
  const listeners = new Set<() => void>();
  const room = {
    options: { videoCaptureDefaults: { deviceId: 'camera' } as Record<string, unknown> },
    localParticipant: {
      getTrackPublication: () => camera && { videoTrack: camera },
      async publishTrack(opened: FakeCamera) {
        camera = opened;
        events.push('published');
      },
    },
    on: (_: string, listener: () => void) => listeners.add(listener),
    off: (_: string, listener: () => void) => listeners.delete(listener),
  };
  return {
    room: room as unknown as Room,
    defaults: () => room.options.videoCaptureDefaults,
    publish(opened: FakeCamera) {
      camera = opened;
      for (const listener of listeners) listener();
    },
  };
}

const isFailureTold = () => noticeStore.getState().aviso?.tipo === 'error';

const open = (room: Room) => renderHook((room: Room) => useVideoEffects(room, factory), room);

beforeEach(() => {
  localStorage.clear();
  noticeStore.getState().ocultar();
  events = [];
  isSupported = true;
  onSwitch = async () => {};
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

it('shows one choice after the other and keeps the last for the next room', async () => {
  const camera = new FakeCamera();
  const { shown, rerender } = await open(createRoom(camera).room);
  await act(async () => shown.current.choose('none'));
  expect(events).toEqual([]);

  await act(async () => {
    shown.current.choose('soft');
    shown.current.choose('image:beach');
  });
  expect(events).toEqual([
    'made',
    'drawn in sight',
    'background-blur 14',
    'virtual-background/fondos/beach.jpg',
  ]);
  expect(shown.current).toMatchObject({ effect: 'image:beach', working: false });
  expect(camera.getProcessor()).toBeDefined();

  events = [];
  await rerender(createRoom().room);
  expect(events).toEqual(['destroyed', 'made', 'virtual-background/fondos/beach.jpg']);
});

it.each([
  ['blur', 'soft'],
  ['image:nowhere', 'none'],
])('takes a stored "%s" for %s', async (stored, effect) => {
  localStorage.setItem('tavio.backgroundEffect', stored);
  const { shown } = await open(createRoom().room);
  expect(shown.current.effect).toBe(effect);
});

it('shows a saved effect that cannot start as off, so that it can be tried again', async () => {
  localStorage.setItem('tavio.backgroundEffect', 'strong');
  onSwitch = () => Promise.reject(new Error('no model'));
  const camera = new FakeCamera();
  const { room, defaults } = createRoom(camera);
  const { shown } = await open(room);
  expect(shown.current).toMatchObject({ effect: 'none', working: false });
  expect(isFailureTold()).toBe(true);
  expect(localStorage.getItem('tavio.backgroundEffect')).toBe('strong');
  expect(camera.getProcessor()).toBeUndefined();
  expect(defaults().processor).toBeUndefined();

  onSwitch = async () => {};
  await act(async () => shown.current.choose('strong'));
  expect(shown.current.effect).toBe('strong');
});

it('tells also where nothing can be drawn at all that the effect is missing', async () => {
  isSupported = false;
  const camera = new FakeCamera();
  await open(createRoom(camera).room);
  expect(isFailureTold()).toBe(false);
  localStorage.setItem('tavio.backgroundEffect', 'image:beach');
  await open(createRoom(camera).room);
  expect([isFailureTold(), camera.isMuted]).toEqual([true, false]);
});

it('keeps a background for each person at this computer', async () => {
  const signIn = (id: string) => AuthStore.setState({ user: { id } as never });
  const effectOf = async (id: string) => {
    signIn(id);
    const { shown, unmount } = await open(createRoom().room);
    const { effect } = shown.current;
    await unmount();
    return effect;
  };
  // From when there was one for all.
  localStorage.setItem('tavio.backgroundEffect', 'image:beach');
  expect(await effectOf('ana')).toBe('image:beach');
  expect(await effectOf('ben')).toBe('none');
  const { shown } = await open(createRoom().room);
  await act(async () => shown.current.choose('soft'));
  expect([await effectOf('ana'), await effectOf('ben')]).toEqual(['image:beach', 'soft']);
  AuthStore.setState({ user: null });
});

it('publishes no camera before the effect that comes along covers it', async () => {
  localStorage.setItem('tavio.backgroundEffect', 'soft');
  const { room } = createRoom();
  const screen = await open(room);
  const { localParticipant: me } = room;
  const [camera, late] = [new FakeCamera(), new FakeCamera()];
  await me.publishTrack(camera as never);
  expect(events).toEqual(['made', 'background-blur 14', 'drawn in sight', 'published']);

  // Whoever leaves meanwhile has replaced the way into the room.
  const leaving = vi.fn();
  const publishing = me.publishTrack(late as never);
  me.publishTrack = leaving;
  await publishing;
  await screen.unmount();
  expect(leaving).toHaveBeenCalledExactlyOnceWith(late, undefined);
  expect(me.publishTrack).toBe(leaving);
});

it('covers a camera that opens later, and tells when its effect cannot go on', async () => {
  const { room, defaults, publish } = createRoom();
  const { shown } = await open(room);
  await act(async () => shown.current.choose('soft'));
  expect(defaults()).toMatchObject({ deviceId: 'camera', processor: { name: 'fake' } });

  // It was being opened before the choice, so the room's defaults came too late for it.
  const camera = new FakeCamera();
  await act(async () => publish(camera));
  expect(camera.getProcessor()).toBe(defaults().processor);
  expect([events.at(-1), camera.isSent]).toEqual(['drawn unseen', true]);

  await act(async () => failLater(new Error('context lost')));
  expect(shown.current.effect).toBe('none');
  expect(isFailureTold()).toBe(true);
  expect(events.slice(-2)).toEqual(['off while covered', 'destroyed']);
  expect(camera.getProcessor()).toBeUndefined();
  expect(defaults().processor).toBeUndefined();
});
