import { LocalVideoTrack, type Room } from 'livekit-client';
import { visionAssetPaths } from '../../renderer/rooms/camera/backgroundAssets';
import { createBackgroundEffectController } from '../../renderer/rooms/camera/backgroundController';
import type { BackgroundEffect } from '../../renderer/rooms/camera/backgroundEffects';
import { backgroundProcessorFactory } from '../../renderer/rooms/camera/backgroundProcessorFactory';
import { OurBackgroundTransformer } from '../../renderer/rooms/camera/drawing';

/** What a part of a picture looks like: its mean colour, and how much neighbours differ in it. */
export interface Look {
  color: number[];
  sharpness: number;
}

export type Area = readonly [left: number, top: number, right: number, bottom: number];

/** What a test asks of the page. */
export interface CameraPage extends Window {
  openCamera(width: number, height: number): Promise<void>;
  show(effect: BackgroundEffect): Promise<void>;
  /** At the next frame that would go to the others. */
  look(areas: Record<string, Area>): Promise<Record<string, Look>>;
  leave(): Promise<void>;
  /** Mean time from a frame of the camera to the pixels that go to the others. */
  timeFrames(count: number, blurRadius?: number): Promise<number>;
}
declare const window: CameraPage & typeof globalThis;

let track: LocalVideoTrack;
const room = {
  options: {},
  localParticipant: { getTrackPublication: () => ({ videoTrack: track }) },
  on: () => {},
  off: () => {},
} as unknown as Room;
const controller = createBackgroundEffectController(room, backgroundProcessorFactory);

window.openCamera = async (width, height) => {
  const video = { width, height, frameRate: 20 };
  const [camera] = (await navigator.mediaDevices.getUserMedia({ video })).getVideoTracks();
  if (!camera) throw new Error('No camera');
  track = new LocalVideoTrack(camera);
};

window.show = (effect) => controller.show(effect);
window.leave = () => controller.dispose();

window.look = async (areas) => {
  const frame = await takeFrame();
  const { displayWidth: width, displayHeight: height } = frame;
  const pixels = new Uint8Array(width * height * 4);
  await frame.copyTo(pixels, { format: 'RGBA' });
  frame.close();
  const at = (x: number, y: number, channel: number) => pixels[(y * width + x) * 4 + channel] ?? 0;
  const lookAt = ([left, top, right, bottom]: Area): Look => {
    const color = [0, 0, 0];
    let sharpness = 0;
    const count = (right - left) * (bottom - top);
    for (let y = top; y < bottom; y++) {
      for (let x = left; x < right; x++) {
        for (const channel of [0, 1, 2]) {
          color[channel] = (color[channel] ?? 0) + at(x, y, channel) / count;
        }
        sharpness += Math.abs(at(x, y, 1) - at(x + 1, y, 1)) / count;
      }
    }
    return { color, sharpness };
  };
  return Object.fromEntries(Object.entries(areas).map(([name, area]) => [name, lookAt(area)]));
};

window.timeFrames = async (count, blurRadius) => {
  const backgroundDisabled = blurRadius === undefined;
  const options = { backgroundDisabled, blurRadius, assetPaths: visionAssetPaths() };
  const transformer = new OurBackgroundTransformer(options);
  await transformer.init();
  const { readable, writable } = transformer.createStream();
  const [input, output] = [writable.getWriter(), readable.getReader()];
  let pixels = new Uint8Array();
  let sumMs = 0;
  for (let done = -WARM_UP; done < count; done++) {
    const frame = await takeFrame();
    const startMs = performance.now();
    void input.write(frame);
    const { value: drawn } = await output.read();
    if (!drawn) throw new Error('A frame was lost');
    if (pixels.length < drawn.allocationSize()) pixels = new Uint8Array(drawn.allocationSize());
    await drawn.copyTo(pixels);
    drawn.close();
    if (done >= 0) sumMs += performance.now() - startMs;
  }
  transformer.destroy();
  return sumMs / count;
};

/** The first masks take longer. */
const WARM_UP = 8;

async function takeFrame(): Promise<VideoFrame> {
  const { readable } = new MediaStreamTrackProcessor({ track: track.mediaStreamTrack });
  const reader = readable.getReader();
  const { value } = await reader.read();
  void reader.cancel();
  if (!value) throw new Error('The camera has ended');
  return value;
}
