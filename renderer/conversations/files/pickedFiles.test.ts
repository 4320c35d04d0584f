import { act, createElement } from 'react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { render, signInAs } from '../../core/testing';
import { DialogHost } from '../../core/ui';
import { boundWidth } from './downscaleImage';
import { fileService } from './index';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each([
  ['video/mp4', 'voice_1700000000.m4a', 'audio'],
  ['video/mp4', 'playa.mp4', 'video'],
  ['application/zip', 'fotos.zip', 'document'],
  ['', 'voice_1.mp3', 'document'],
  ['image/jpeg', 'playa.jpg', 'image'],
  ['image/heic', 'IMG_1.HEIC', 'document'],
  ['image/tiff', 'contrato.tiff', 'document'],
])('makes "%s" %s a message of type %s', (type, name, messageType) => {
  expect(fileService.getMessageType(type, name)).toBe(messageType);
});

it.each([
  [4000, 3000, 2048, 1536],
  [1000, 5000, 1000, 5000],
])('bounds the width of a picture: %d × %d', (width, height, newWidth, newHeight) => {
  expect(boundWidth({ width, height }, 2048)).toEqual({ width: newWidth, height: newHeight });
});

describe('the chooser', () => {
  /** The person takes these files. */
  function choose(count: number) {
    const files = Array.from({ length: count }, (_empty, index) => new File(['a'], `${index}`));
    vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (
      this: HTMLInputElement,
    ) {
      Object.defineProperty(this, 'files', { value: files });
      this.dispatchEvent(new Event(count > 0 ? 'change' : 'cancel'));
    });
  }

  it.each([
    [0, undefined],
    [20, 20],
    [21, undefined],
  ])('of %d files takes %s', async (chosen, taken) => {
    const { container, unmount } = await render(createElement(DialogHost));
    choose(chosen);
    const files = await act(() => fileService.pickImage());
    expect(files?.length).toBe(taken);
    expect(container.querySelectorAll('dialog')).toHaveLength(chosen > 20 ? 1 : 0);
    await unmount();
  });

  it('names a type also where the system knows none', async () => {
    choose(1);
    expect(await fileService.pickDocument()).toMatchObject({ type: 'application/octet-stream' });
  });
});

it('keeps a copy of what was sent, where there is a place for it', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const file = { uri: 'blob:1', name: 'A.PNG', size: 1, type: 'Image/PNG', file: new Blob(['a']) };
  expect(await fileService.saveLocalCopy(file, 'f1')).toMatchObject({ success: false });
  const saveMediaFile = vi.fn(async () => ({ success: true, filePath: '/media/f1' }));
  vi.stubGlobal('desktopApi', { saveMediaFile });
  signInAs('ana');
  const copy = await fileService.saveLocalCopy(file, 'f1');
  expect(copy).toEqual({ success: true, localPath: '/media/f1' });
  expect(saveMediaFile).toHaveBeenCalledWith(
    expect.objectContaining({ mimeType: 'image/png', cuenta: 'ana' }),
  );
  const path = { ...file, uri: '/home/ana/A.PNG', file: undefined };
  expect(await fileService.saveLocalCopy(path, 'f1')).toMatchObject({ success: false });
});
