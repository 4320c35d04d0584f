import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ScreenSource } from '../../../../bridge';
import { renderHook } from '../../../core/testing';
import { FakeRoom } from '../../testing/fakeRoom';
import { sortScreenSources } from './sharingRules';
import { useScreenShare } from './useScreenShare';

const source = (id: string, name: string): ScreenSource => ({
  id,
  name,
  kind: id.startsWith('screen') ? 'screen' : 'window',
  thumbnail: '',
});
const SOURCES = [
  source('window:1', 'Zoo'),
  source('window:2', 'Agenda'),
  source('screen:1', 'Todo'),
];

const desktop = {
  access: vi.fn(async () => 'granted'),
  listSources: vi.fn(async () => SOURCES),
  choose: vi.fn(async (_id: string) => ({ success: true })),
  cancel: vi.fn(async () => ({ success: true })),
  openSettings: vi.fn(),
};

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('desktopApi', { screenShare: desktop });
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function open(startCapture: () => Promise<unknown> = async () => ({})) {
  const room = new FakeRoom();
  const capture = vi.fn(startCapture);
  Object.assign(room.localParticipant, { setScreenShareEnabled: capture });
  const { shown, unmount } = await renderHook(() => useScreenShare(room.asRoom), undefined);
  return { room, capture, shown, unmount };
}

it('lists screens before windows, each by name', () => {
  expect(sortScreenSources(SOURCES).map(({ name }) => name)).toEqual(['Todo', 'Agenda', 'Zoo']);
});

describe('sharing from the desktop', () => {
  it('captures what was picked', async () => {
    const { shown, capture } = await open();
    await act(async () => shown.current.toggle());
    expect(shown.current).toMatchObject({ picking: true, loadingSources: false });
    await act(async () => shown.current.toggle());
    expect(desktop.listSources).toHaveBeenCalledOnce();
    await act(async () => shown.current.pick('window:2'));
    expect(desktop.choose).toHaveBeenCalledWith('window:2');
    expect(capture).toHaveBeenCalledExactlyOnceWith(true, { contentHint: 'detail' });
    expect(shown.current).toMatchObject({ picking: false, problem: null });
  });

  it('asks nothing more where the system does not allow it', async () => {
    desktop.access.mockResolvedValueOnce('denied');
    const { shown } = await open();
    await act(async () => shown.current.toggle());
    expect(shown.current).toMatchObject({ picking: false, problem: 'no-permission' });
    expect(desktop.listSources).not.toHaveBeenCalled();
  });

  it('says so when the picked window has gone, and can begin again', async () => {
    const refused = Object.assign(new Error(), { name: 'NotAllowedError' });
    const { shown } = await open(() => Promise.reject(refused));
    await act(async () => shown.current.toggle());
    await act(async () => shown.current.pick('window:1'));
    expect(shown.current.problem).toBe('failed');
    await act(async () => shown.current.toggle());
    expect(shown.current).toMatchObject({ picking: true, problem: null });
  });

  it('heeds no list that comes after the person gave up', async () => {
    let answer: (sources: ScreenSource[]) => void = () => {};
    desktop.listSources.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    const { shown, unmount } = await open();
    await act(async () => shown.current.toggle());
    expect(shown.current.loadingSources).toBe(true);
    await act(async () => shown.current.cancel());
    await act(async () => answer(SOURCES));
    expect(shown.current.picking).toBe(false);
    expect(desktop.cancel).toHaveBeenCalledOnce();

    await act(async () => shown.current.toggle());
    await unmount();
    expect(desktop.cancel).toHaveBeenCalledTimes(2);
  });
});

it('leaves the question to the browser on a page, and takes its dismissal for an answer', async () => {
  vi.stubGlobal('desktopApi', undefined);
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia() {} } });
  const dismissed = Object.assign(new Error(), { name: 'NotAllowedError' });
  const { shown, capture } = await open(() => Promise.reject(dismissed));
  await act(async () => shown.current.toggle());
  expect(capture).toHaveBeenCalledOnce();
  expect(shown.current).toMatchObject({ picking: false, problem: null });
});

it('shows the first of the others who share, before oneself', async () => {
  const { room, shown } = await open();
  const [ana, ben] = [room.join('ana'), room.join('ben')];
  await act(async () => void ben.publish('screen_share'));
  expect(shown.current.sharedBy).toBe(ben);
  await act(async () => void ana.publish('screen_share'));
  expect(shown.current.sharedBy).toBe(ana);
  await act(async () => room.leave('ana'));
  expect(shown.current.sharedBy).toBe(ben);
});
