import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { loadBackground } from './backgroundPicture';
import { OurBackgroundTransformer } from './OurBackgroundTransformer';

/** What is drawn, by the canvas on which it is drawn. */
let drawn: string[];
let hasGraphics: boolean;
let refine: () => WebGLTexture;

vi.mock('./backgroundPicture', () => ({ loadBackground: vi.fn() }));
vi.mock('./compositor', () => ({
  aCompositor() {
    if (!hasGraphics) throw new Error('This canvas has no WebGL2');
    let picture = '';
    return {
      draw: (_camera: unknown, _mask: unknown, { kind }: { kind: string }) =>
        hasGraphics && drawn.push(`${kind}${picture}`) > 0,
      setPicture: (image: { name: string }) => {
        picture = ` ${image.name}`;
      },
      dispose() {},
    };
  },
}));
vi.mock('./refiner', () => ({
  aRefiner: () => ({ refine: () => refine(), startAfresh() {}, dispose() {} }),
}));
vi.mock('./personFinder', () => ({
  hasGraphicsCard: () => false,
  createPersonFinder: async () => {
    let isClosed = false;
    return {
      find(_picture: unknown, take: (mask: unknown) => void) {
        if (isClosed) throw new Error('closed');
        take({});
      },
      close() {
        isClosed = true;
      },
    };
  },
}));

class FakeFrame {
  codedWidth = 4;
  codedHeight = 2;
  displayWidth = 4;
  displayHeight = 2;
  timestamp = 7;
  close = vi.fn();
  copyTo = vi.fn(async () => {});
}

beforeEach(() => {
  drawn = [];
  hasGraphics = true;
  refine = () => ({});
  vi.stubGlobal('OffscreenCanvas', class {});
  vi.stubGlobal('VideoFrame', FakeFrame);
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(loadBackground).mockImplementation(async (name) => ({ name, close() {} }) as never);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function open() {
  const transformer = new OurBackgroundTransformer({
    backgroundDisabled: true,
    assetPaths: { tasksVisionFileSet: '', modelAssetPath: '' },
  });
  const onFailure = vi.fn();
  transformer.onFailure = onFailure;
  await transformer.init();
  const { writable, readable } = transformer.createStream();
  const [writer, reader] = [writable.getWriter(), readable.getReader()];
  /** Answers what comes out. */
  const film = async (frame = new FakeFrame()) => {
    void writer.write(frame as unknown as VideoFrame);
    return (await reader.read()).value as unknown as FakeFrame;
  };
  return { transformer, onFailure, film };
}

it('draws what is chosen, and lets the camera through while nothing is', async () => {
  const { transformer, film } = await open();
  const plain = new FakeFrame();
  expect(await film(plain)).toBe(plain);

  await transformer.update({ backgroundDisabled: false, blurRadius: 14, imagePath: undefined });
  const blurred = new FakeFrame();
  expect(await film(blurred)).not.toBe(blurred);
  expect(blurred.close).toHaveBeenCalledOnce();
  await transformer.update({ imagePath: 'beach' });
  await film();
  vi.mocked(loadBackground).mockRejectedValueOnce(new Error('not found'));
  await expect(transformer.update({ imagePath: 'nowhere' })).rejects.toThrow('not found');
  await film();
  await transformer.update({ blurRadius: 28, imagePath: undefined });
  await film();
  expect(drawn.map((what) => what.split(' ')[0])).toEqual(['blur', 'picture', 'picture', 'blur']);
});

it('shows the picture also on a camera that opens while it loads', async () => {
  const { transformer, film } = await open();
  let answer = () => {};
  vi.mocked(loadBackground).mockImplementationOnce(
    (name) =>
      new Promise((resolve) => {
        answer = () => resolve({ name, close() {} } as never);
      }),
  );
  const update = transformer.update({ backgroundDisabled: false, imagePath: 'beach' });
  transformer.destroy();
  await transformer.init();
  answer();
  await update;
  await film();
  transformer.destroy();
  await transformer.init();
  await film();
  expect(drawn).toEqual(['picture beach', 'picture beach']);
});

it('lets a last frame of the old camera not end the effect on the new one', async () => {
  const { transformer, film, onFailure } = await open();
  await transformer.update({ backgroundDisabled: false, blurRadius: 14 });
  const late = new FakeFrame();
  late.copyTo.mockImplementationOnce(async () => {
    transformer.destroy();
    await transformer.init();
  });
  const next = film(late);
  void film();
  expect(await next).not.toBe(late);
  expect(onFailure).not.toHaveBeenCalled();
  expect(drawn).toEqual(['blur']);
});

describe('once the graphics card has let go of the canvas', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('holds the camera back until the effect is drawn anew', async () => {
    const { transformer, film, onFailure } = await open();
    await transformer.update({ backgroundDisabled: false, blurRadius: 14 });
    await film();
    hasGraphics = false;
    const held = [new FakeFrame(), new FakeFrame()];
    const next = film(held[0]);
    void film(held[1]);
    await vi.advanceTimersByTimeAsync(600);
    hasGraphics = true;
    await vi.advanceTimersByTimeAsync(1000);
    expect(drawn).toEqual(['blur']);
    void film();
    expect(held).not.toContain(await next);
    expect(drawn).toEqual(['blur', 'blur']);
    expect(onFailure).not.toHaveBeenCalled();
  });

  it.each([
    ['tells who still wants the effect', false, 1],
    ['lets the camera of who has taken it off through, without a word', true, 0],
  ])('%s', async (_, backgroundDisabled, failures) => {
    const { transformer, film, onFailure } = await open();
    await transformer.update({ backgroundDisabled: false, blurRadius: 14 });
    hasGraphics = false;
    const next = film();
    await vi.advanceTimersByTimeAsync(100);
    await transformer.update({ backgroundDisabled });
    const plain = new FakeFrame();
    void film(plain);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(onFailure).toHaveBeenCalledTimes(failures);
    if (backgroundDisabled) expect(await next).toBe(plain);
  });
});

it('takes a person who can not be found for a lost card, too', async () => {
  const { transformer, film } = await open();
  await transformer.update({ backgroundDisabled: false, blurRadius: 14 });
  refine = () => {
    refine = () => ({});
    throw new Error('context lost');
  };
  const unseen = new FakeFrame();
  const next = film(unseen);
  await vi.waitFor(async () => {
    void film();
    expect(drawn).toEqual(['blur']);
  });
  expect(await next).not.toBe(unseen);
});
