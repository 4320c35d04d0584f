import type { VideoProcessorOptions } from 'livekit-client';
import { expect, it, vi } from 'vitest';
import { OurBackgroundProcessor } from './OurBackgroundProcessor';
import type { OurBackgroundTransformer } from './OurBackgroundTransformer';

it('refuses an effect when the camera that opens meanwhile can not be drawn', async () => {
  let loaded = () => {};
  const transformer = {
    init: () => Promise.reject(new Error('no model')),
    destroy() {},
    update: () =>
      new Promise<void>((resolve) => {
        loaded = resolve;
      }),
  } as unknown as OurBackgroundTransformer;
  const onFailure = vi.fn();
  const processor = new OurBackgroundProcessor(transformer, onFailure);
  const choice = processor.switchTo({ mode: 'virtual-background', imagePath: 'beach' });
  await processor.init({} as VideoProcessorOptions);
  loaded();
  await expect(choice).rejects.toThrow('no model');
  expect(onFailure).toHaveBeenCalledOnce();
  expect(processor.processedTrack).toBeUndefined();
});
