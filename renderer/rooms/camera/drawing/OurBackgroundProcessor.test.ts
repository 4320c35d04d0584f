import type { VideoProcessorOptions } from 'livekit-client';
import { expect, it, vi } from 'vitest';
import { OurBackgroundProcessor } from './OurBackgroundProcessor';
import type { OurBackgroundTransformer } from './OurBackgroundTransformer';

vi.mock('./framePath', () => ({
  openFramePath: () => {
    const { readable, writable } = new TransformStream();
    return { frames: readable, drawn: writable, track: {} };
  },
}));

it('refuses an effect when the camera that opens meanwhile can not be drawn', async () => {
  let loaded = () => {};
  const transformer = {
    init: () => Promise.reject(new Error('no model')),
    destroy() {},
    canDraw: () => false,
    createStream: () => new TransformStream(),
    update: () =>
      new Promise<void>((resolve) => {
        loaded = resolve;
      }),
  } as unknown as OurBackgroundTransformer;
  const processor = new OurBackgroundProcessor(transformer, () => {});
  const choice = processor.switchTo({ mode: 'virtual-background', imagePath: 'beach' });
  await processor.init({ track: {} } as VideoProcessorOptions);
  loaded();
  await expect(choice).rejects.toThrow('no model');
});
