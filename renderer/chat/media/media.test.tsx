import { act } from 'react';
import {
  afterEach,
  beforeAll,
  beforeEach,
  describe,
  expect,
  it,
  type MockInstance,
  vi,
} from 'vitest';
import type { MessageRow } from '../../../bridge';
import { fileService } from '../../conversations';
import { i18nReady } from '../../core/language';
import { messagingSocketService } from '../../core/sockets';
import { render } from '../../core/testing';
import type { ChatItemStatus, ConversationItem } from '../types';
import { groupConsecutiveImages, ImageGroupGrid, ImageMessage, VideoPlayer } from '.';
import { steppedZoom } from './ImageViewer';
import { pictureSize } from './pictureSize';

function item(id: string, author = 'ana', kind: ConversationItem['kind'] = 'image') {
  const raw = { id, file_status: 'expired' } as MessageRow;
  const isMine = author === 'me';
  return { id, text: '', kind, isMine, author: { id: author }, raw } as ConversationItem;
}

beforeAll(() => i18nReady);
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('gathers pictures that one person sent one after the other', () => {
  const [a, b, c, d, e, f] = [
    item('a'),
    item('b', 'ana', 'text'),
    item('c'),
    item('d'),
    item('e', 'me'),
    item('f', 'luis'),
  ];
  // Their words have no place among others.
  const worded = [{ text: 'Mira' }, { repliedToId: 'a' }, { forwarded: true }].map((words) => ({
    ...item('w', 'luis'),
    ...words,
  }));
  expect(groupConsecutiveImages([a, b, c, d, e, f, ...worded])).toEqual([
    { kind: 'single', item: a },
    { kind: 'single', item: b },
    { kind: 'imageGroup', id: 'group_c', items: [c, d] },
    { kind: 'single', item: e },
    { kind: 'single', item: f },
    ...worded.map((one) => ({ kind: 'single', item: one })),
  ]);
});

it.each([
  [4, ''],
  [6, '+2'],
])('shows of %i pictures four, and the others on request', async (count, rest) => {
  const items = Array.from({ length: count }, (_, index) => item(`p${index}`));
  const { container, unmount } = await render(<ImageGroupGrid items={items} />);
  const PICTURE = 'Imagen expirada';
  expect(container.textContent).toBe(PICTURE.repeat(4) + rest);
  await act(async () => container.querySelector<HTMLElement>('.image-group-more')?.click());
  expect(container.textContent).toBe(PICTURE.repeat(count));
  await unmount();
});

it('says of a run of pictures who sent it and when, and of an own one what became of it', async () => {
  const author = { id: 'ana', name: 'Ana', isGuest: false };
  const theirs = ['a', 'b'].map((id) => ({ ...item(id), author, sentAt: 1 }));
  const own = (status: ChatItemStatus) => ({ ...item(status, 'me'), status });
  const page = await render(
    <>
      <ImageGroupGrid items={theirs} />
      <ImageGroupGrid items={[own('read'), own('failed'), own('sent')]} />
    </>,
  );
  const [first, second] = page.container.querySelectorAll('.message');
  expect(first?.textContent).toMatch(/^Ana.*\d\d:\d\d$/);
  expect(second?.querySelector('.send-status-failed')).not.toBeNull();
  await page.unmount();
});

describe('a picture that could not be had', () => {
  const FAILED = { success: false, error: 'No line' } as const;
  const row = { id: 'p1', file_id: 'f1', file_status: 'failed', message_type: 'image' };
  const open = () => render(<ImageMessage message={row as MessageRow} isLocal={false} />);
  const bringLineBack = () =>
    act(async () => {
      const { listeners } = messagingSocketService as unknown as {
        listeners: Map<string, (() => void)[]>;
      };
      for (const listener of listeners.get('connect') ?? []) listener();
    });
  let download: MockInstance<typeof fileService.downloadFile>;
  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    download = vi.spyOn(fileService, 'downloadFile').mockResolvedValue(FAILED);
  });

  it('is fetched by itself once the line is back', async () => {
    const page = await open();
    expect(page.container.textContent).toContain('Error al descargar');
    expect(download).toHaveBeenCalledTimes(1);
    download.mockResolvedValue({ success: true, localPath: '/media/p1' });
    await bringLineBack();
    expect(download).toHaveBeenCalledTimes(2);
    expect(page.container.textContent).not.toContain('Error al descargar');
    await page.unmount();
  });

  it('is fetched once more when the line came back while it was still waited for', async () => {
    let giveUp = () => {};
    download.mockImplementationOnce(
      () => new Promise((resolve) => (giveUp = () => resolve(FAILED))),
    );
    const page = await open();
    await bringLineBack();
    expect(download).toHaveBeenCalledTimes(1);
    await act(async () => giveUp());
    expect(download).toHaveBeenCalledTimes(2);
    expect(page.container.textContent).toContain('Error al descargar');
    await page.unmount();
  });
});

it('offers a picture as a file that the engine can read but not show', async () => {
  vi.stubGlobal('fetch', async () => new Response('ftypheic'));
  const metadata = JSON.stringify({ filename: 'IMG_2034.heic' });
  const row = { id: 'p1', file_local_path: 'blob:1', file_status: 'downloaded', metadata };
  const page = await render(<ImageMessage message={row as MessageRow} isLocal={false} />);
  const picture = () => page.container.querySelector('img');
  await vi.waitFor(() => expect(picture()).not.toBeNull());
  await act(async () => picture()?.dispatchEvent(new Event('error')));
  expect(page.container.textContent).toContain('IMG_2034.heic');
  await page.unmount();
  vi.unstubAllGlobals();
});

const USUAL = { maxWidth: 200, maxHeight: 240, square: false };
it.each([
  [{ width: 400, height: 100 }, 200, 50],
  [{ width: 100, height: 400 }, 60, 240],
  [{ width: 1, height: 1e9 }, 24, 240],
  [{ width: 0, height: 0 }, 200, 160],
  ['wide', 200, 160],
])('keeps for a picture of %j a place of %i by %i pixels', (dimensions, width, height) => {
  expect(pictureSize(dimensions, USUAL)).toEqual({ width, height });
  const tile = { ...USUAL, maxWidth: 116, square: true };
  expect(pictureSize(dimensions, tile)).toEqual({ width: 116, height: 116 });
});

it('zooms in exact tenths, from once to four times', () => {
  const zooms = [1];
  for (const step of [0.1, 0.1, 0.1, -0.1, -0.1, -0.1, -0.1]) {
    zooms.push(steppedZoom(zooms.at(-1) ?? 1, step));
  }
  expect(zooms).toEqual([1, 1.1, 1.2, 1.3, 1.2, 1.1, 1, 1]);
  expect(steppedZoom(4, 0.1)).toBe(4);
});

describe('the video player', () => {
  let page: Awaited<ReturnType<typeof render>>;
  const onClose = vi.fn();
  const video = () => page.container.querySelector('video') as HTMLVideoElement;
  const tell = (event: string) => act(async () => video().dispatchEvent(new Event(event)));
  const pass = (timeMs: number) => act(() => vi.advanceTimersByTimeAsync(timeMs));
  const areControlsShown = () => !page.container.querySelector('.video-player-controls-hidden');
  const press = (key: string) =>
    act(async () =>
      page.container
        .querySelector('dialog')
        ?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })),
    );

  const unplayable = vi.fn();
  beforeEach(async () => {
    unplayable.mockClear();
    vi.useFakeTimers();
    vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(function (this: HTMLElement) {
      this.dispatchEvent(new Event('pause'));
    });
    vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (
      this: HTMLElement,
    ) {
      this.dispatchEvent(new Event('play'));
    });
    page = await render(
      <VideoPlayer visible videoUri="blob:1" onClose={onClose} onUnplayable={unplayable} />,
    );
  });
  afterEach(() => page.unmount());

  it.each([
    [0, 1],
    [640, 0],
  ])('leaves to another program what has a width of %i points', async (width, times) => {
    const video = page.container.querySelector('video');
    Object.defineProperty(video, 'videoWidth', { value: width });
    await act(async () => video?.dispatchEvent(new Event('loadeddata')));
    expect(unplayable).toHaveBeenCalledTimes(times);
  });

  it('hides its controls while it plays, and keeps them while it is paused', async () => {
    await pass(2999);
    expect(areControlsShown()).toBe(true);
    await pass(1);
    expect(areControlsShown()).toBe(false);

    await press(' ');
    await pass(10_000);
    expect(areControlsShown()).toBe(true);
    await press(' ');
    await pass(2999);
    expect(areControlsShown()).toBe(true);
    await pass(1);
    expect(areControlsShown()).toBe(false);
  });

  it('stands at its start again at the end, and closes with Escape', async () => {
    Object.defineProperty(video(), 'duration', { value: 65.5 });
    await tell('durationchange');
    video().currentTime = 65.5;
    await tell('timeupdate');
    expect(page.container.textContent).toBe('1:05 / 1:05');
    await tell('ended');
    expect(page.container.textContent).toBe('0:00 / 1:05');
    expect(video().currentTime).toBe(0);
    expect(page.container.querySelector('[aria-label="Reproducir el vídeo"]')).not.toBeNull();

    await press('Escape');
    expect(onClose).toHaveBeenCalledOnce();
  });
});
