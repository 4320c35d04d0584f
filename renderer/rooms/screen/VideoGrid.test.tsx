import type { LocalParticipant, RemoteParticipant } from 'livekit-client';
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import { render } from '../../core/testing';
import { type FakeParticipant, FakeRoom } from '../testing/fakeRoom';
import { VideoGrid } from './VideoGrid';

const asRemote = (people: FakeParticipant[]) => people as unknown as RemoteParticipant[];

it('shows nine people: oneself, who spoke last, and who was there before', async () => {
  const onVisibles = vi.fn();
  const room = new FakeRoom();
  const me = Object.assign(room.join('me'), { name: 'Zoe' }) as unknown as LocalParticipant;
  const others = Array.from({ length: 10 }, (_, at) => room.join(`p${at}`));
  const { container, unmount } = await render(
    <VideoGrid
      localParticipant={me}
      remoteParticipants={asRemote(others)}
      participantNames={new Map([['p9', 'Ana María López']])}
      ultimaVezQueHablo={new Map([['p9', 5]])}
      onVisibles={onVisibles}
    />,
  );
  const shown = ['me', 'p9', 'p0', 'p1', 'p2', 'p3', 'p4', 'p5', 'p6'];
  expect(onVisibles).toHaveBeenCalledExactlyOnceWith(shown);
  expect(container.querySelectorAll('.video-view')).toHaveLength(9);
  expect(container.textContent).toContain('Ana María López');
  expect(container.querySelector('.video-view')?.textContent).toBe('ZTú');
  await unmount();
});

it('breaks an endless word on a face, which would hold up all the others', async () => {
  const eva = new FakeRoom().join('eva');
  const { container, unmount } = await render(
    <VideoGrid
      remoteParticipants={asRemote([eva])}
      subtitles={new Map([['eva', 'T'.repeat(1200)]])}
    />,
  );
  expect(container.querySelectorAll('wbr')).toHaveLength(3);
  await unmount();
});

it('shows the initials while the camera is off', async () => {
  vi.useFakeTimers();
  const ana = new FakeRoom().join('ana');
  const camera = ana.publish('camera');
  camera.setSubscribed(true);
  const { container, unmount } = await render(
    <VideoGrid
      remoteParticipants={asRemote([ana])}
      participantNames={new Map([[ana.identity, 'ana maría lópez']])}
    />,
  );
  expect(container.querySelectorAll('video')).toHaveLength(1);
  const change = async (event: string, isMuted: boolean) => {
    camera.isMuted = isMuted;
    await act(async () => {
      ana.emit(event, camera);
      vi.advanceTimersByTime(100);
    });
  };
  await change('trackMuted', true);
  expect(container.querySelector('video')).toBeNull();
  expect(container.textContent).toContain('AM');
  await change('trackUnmuted', false);
  expect(container.querySelectorAll('video')).toHaveLength(1);
  await unmount();
  expect(ana.listenerCount).toBe(0);
  vi.useRealTimers();
});
