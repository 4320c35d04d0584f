import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { render } from '../../testing/render';
import { type MediaPreviewState, useMediaPreview } from '.';

let preview: MediaPreviewState;
function Preview() {
  preview = useMediaPreview();
  return <video ref={preview.videoRef} muted />;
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

it('says when it gets no devices', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  askDevices();
  const { unmount } = await render(<Preview />);
  await act(async () => answer.reject(new Error('denied')));
  expect(preview.mediaDenied).toBe(true);
  await unmount();
  warned.mockRestore();
});
