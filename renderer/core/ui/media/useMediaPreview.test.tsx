import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { render } from '../../testing/render';
import { MediaPreview, type MediaPreviewState, useMediaPreview } from '.';

let preview: MediaPreviewState;
function Preview() {
  preview = useMediaPreview();
  return <MediaPreview {...preview} />;
}

function fakeStream() {
  const track = () => ({ enabled: true, stop: vi.fn() });
  const [microphone, camera] = [track(), track()];
  const stream = Object.assign(new MediaStream(), {
    getAudioTracks: () => [microphone],
    getVideoTracks: () => [camera],
    getTracks: () => [microphone, camera],
  });
  return { microphone, camera, stream };
}

let answer: { resolve: (stream: MediaStream) => void; reject: (cause: Error) => void };
function askDevices() {
  vi.stubGlobal('navigator', {
    mediaDevices: {
      getUserMedia: () =>
        new Promise((resolve, reject) => {
          answer = { resolve, reject };
        }),
    },
  });
}
afterEach(() => vi.unstubAllGlobals());

it('silences tracks without closing the devices, and closes them at the end', async () => {
  askDevices();
  const { microphone, camera, stream } = fakeStream();
  const { unmount } = await render(<Preview />);
  await act(async () => preview.setMicEnabled(false));
  await act(async () => answer.resolve(stream));
  expect([microphone.enabled, camera.enabled]).toEqual([false, true]);
  expect(preview.videoRef.current?.srcObject).toBe(stream);

  await act(async () => preview.setCameraEnabled(false));
  expect(camera.enabled).toBe(false);
  expect(camera.stop).not.toHaveBeenCalled();
  await unmount();
  expect(camera.stop).toHaveBeenCalled();
  expect(microphone.stop).toHaveBeenCalled();
});

it('closes devices that are granted too late', async () => {
  askDevices();
  const { microphone, camera, stream } = fakeStream();
  const { unmount } = await render(<Preview />);
  await unmount();
  await act(async () => answer.resolve(stream));
  expect(microphone.stop).toHaveBeenCalled();
  expect(camera.stop).toHaveBeenCalled();
});

it.each([
  [['audio'], 'No se ha podido encender la cámara.'],
  [['video'], 'No se ha podido encender el micrófono.'],
  [[], /los demás no te verán ni te oirán/],
])('opens of %j what is there, and says what is missing', async (kinds, words) => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const getUserMedia = async (wanted: object) => {
    const asked = Object.keys(wanted);
    if (!asked.every((kind) => (kinds as string[]).includes(kind)))
      throw new Error('Requested device not found');
    return { getTracks: () => asked.map((kind) => ({ kind, stop() {} })) };
  };
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('MediaStream', FakeStream);
  const { container, unmount } = await render(<Preview />);
  expect(container.querySelector('[role=alert]')?.textContent).toMatch(words);
  await unmount();
  warned.mockRestore();
});

it('asks again for a device that was refused, and opens nothing that is off', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  let isAllowed = false;
  const getUserMedia = vi.fn(async (wanted: Record<string, boolean>) => {
    if (!isAllowed) throw new Error('refused');
    const kinds = Object.keys(wanted).filter((kind) => wanted[kind]);
    return new FakeStream(kinds.map((kind) => ({ kind, enabled: true, stop() {} })));
  });
  const permission = Object.assign(new EventTarget(), { state: 'denied' });
  const permissions = { query: async () => permission };
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia }, permissions });
  vi.stubGlobal('MediaStream', FakeStream);
  const { unmount } = await render(<Preview />);
  expect(preview.mediaDenied).toBe(true);
  await act(async () => preview.setCameraEnabled(false));
  getUserMedia.mockClear();
  isAllowed = true;
  await act(async () => preview.setMicEnabled(false));
  expect(getUserMedia).not.toHaveBeenCalled();
  await act(async () => preview.setMicEnabled(true));
  expect(getUserMedia.mock.calls).toEqual([[{ audio: true, video: false }]]);
  expect(preview.mediaDenied).toBe(false);
  await unmount();

  isAllowed = false;
  const again = await render(<Preview />);
  isAllowed = true;
  permission.state = 'granted';
  await act(async () => permission.dispatchEvent(new Event('change')));
  expect([preview.mediaDenied, preview.missingDevice]).toEqual([false, null]);
  await again.unmount();
  warned.mockRestore();
});

/** The document's own has room for no tracks of a test. */
class FakeStream extends MediaStream {
  constructor(tracks: { kind: string }[] = []) {
    super();
    const ofKind = (kind: string) => () => tracks.filter((track) => track.kind === kind);
    const getTracks = () => tracks;
    const [getAudioTracks, getVideoTracks] = [ofKind('audio'), ofKind('video')];
    Object.assign(this, { getTracks, getAudioTracks, getVideoTracks });
  }
}
