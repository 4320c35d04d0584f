/*
 * Puts functions on window with which a test runs a camera in a LiveKit room and measures the
 * pictures that arrive. The sending side opens, flips and closes the camera and sets its effect
 * through one controller bound to the page's single room. The receiving side subscribes to
 * somebody's camera, takes frames and reduces areas of them to a mean colour and a sharpness.
 * timeFrames stands apart: it feeds a transformer directly from a camera of its own, without the
 * room.
 */
import { Room, Track } from 'livekit-client';
import { visionAssetPaths } from '../../renderer/rooms/camera/backgroundAssets';
import { createBackgroundEffectController } from '../../renderer/rooms/camera/backgroundController';
import type { BackgroundEffect } from '../../renderer/rooms/camera/backgroundEffects';
import { backgroundProcessorFactory } from '../../renderer/rooms/camera/backgroundProcessorFactory';
import { OurBackgroundTransformer } from '../../renderer/rooms/camera/drawing';
import { flipCamera } from '../../renderer/rooms/session/flipCamera';

/** What a part of a picture looks like: its mean colour, and how much neighbours differ in it. */
export interface Look {
  /**
   * Red, green and blue, each from 0 to 255.
   */
  color: number[];
  /**
   * The mean step in green from a pixel to its right neighbour: 0 for an even surface, 10 for
   * columns that alternate between 50 and 60.
   */
  sharpness: number;
}

/** In shares of the picture. */
export type Area = readonly [left: number, top: number, right: number, bottom: number];

/** What a test asks of the page. */
export interface CameraPage extends Window {
  join(address: string, pass: string): Promise<void>;
  openCamera(width: number, height: number): Promise<void>;
  closeCamera(): Promise<void>;
  isCameraOn(): boolean;
  flipCamera(): Promise<void>;
  show(effect: BackgroundEffect): Promise<void>;
  endEffects(): Promise<void>;
  /** How somebody else's camera arrives here. */
  look(identity: string, areas: Record<string, Area>): Promise<Record<string, Look> | null>;
  /** From now on looks at every picture of the cameras that others open. */
  watchNewCameras(area: Area): void;
  /** What those pictures looked like. */
  watched: Look[];
  /** Mean time from a frame of the camera to the pixels that go to the others. */
  timeFrames(count: number, blurRadius?: number): Promise<number>;
}
declare const window: CameraPage & typeof globalThis;

const room = new Room();
const controller = createBackgroundEffectController(room, backgroundProcessorFactory);

// Without automatic subscription no camera arrives until look or watchNewCameras asks for it.
window.join = (address, pass) => room.connect(address, pass, { autoSubscribe: false });

window.openCamera = async (width, height) => {
  // A busy computer would otherwise send a smaller picture.
  const asItIs = { simulcast: false, degradationPreference: 'maintain-resolution' } as const;
  const resolution = { width, height, frameRate: 10 };
  await room.localParticipant.setCameraEnabled(true, { resolution }, asItIs);
};

window.closeCamera = async () => {
  await room.localParticipant.setCameraEnabled(false);
};

window.isCameraOn = () => room.localParticipant.isCameraEnabled;

window.flipCamera = async () => {
  await flipCamera({ sala: room, mirandoA: 'user', camaraEncendida: true });
};

window.show = (effect) => controller.show(effect);
window.endEffects = () => controller.dispose();

window.look = async (identity, areas) => {
  const publication = room.remoteParticipants
    .get(identity)
    ?.getTrackPublication(Track.Source.Camera);
  // Does not wait for the track, so a first call can still return null; callers have to ask again
  // until a picture arrives.
  publication?.setSubscribed(true);
  const camera = publication?.track?.mediaStreamTrack;
  if (!camera) return null;
  // The pixels of one frame serve all the areas, so their looks belong to the same moment.
  const look = await lookAt(await takeFrame(camera));
  return Object.fromEntries(Object.entries(areas).map(([name, area]) => [name, look(area)]));
};

window.watchNewCameras = (area) => {
  window.watched = [];
  room.on('trackPublished', (publication) => publication.setSubscribed(true));
  room.on('trackSubscribed', async ({ mediaStreamTrack: track }) => {
    const reader = new MediaStreamTrackProcessor({ track }).readable.getReader();
    // The loop ends with the track, when a read brings no value. lookAt closes each frame, so none
    // piles up here.
    for (let next = await reader.read(); next.value; next = await reader.read()) {
      window.watched.push((await lookAt(next.value))(area));
    }
  });
};

async function lookAt(frame: VideoFrame): Promise<(area: Area) => Look> {
  const { displayWidth: width, displayHeight: height } = frame;
  const pixels = new Uint8Array(width * height * 4);
  await frame.copyTo(pixels, { format: 'RGBA' });
  // The pixels are copied by now. Frames left open hold on to the source's buffers and can stall
  // it.
  frame.close();
  // Four bytes a pixel, row after row: at a width of 640, green of the pixel at x 2, y 1 lies at
  // (640 + 2) * 4 + 1 = 2569.
  const at = (x: number, y: number, channel: number) => pixels[(y * width + x) * 4 + channel] ?? 0;
  return ([left, top, right, bottom]) => {
    const color = [0, 0, 0];
    let sharpness = 0;
    let count = 0;
    // Starts are rounded and ends left out: at 640 by 360, an area [0, 0.05, 0.22, 0.95] takes
    // rows 18 to 341 and columns 0 to 140.
    for (let y = Math.round(top * height); y < bottom * height; y++) {
      for (let x = Math.round(left * width); x < right * width; x++) {
        color.forEach((sum, channel) => {
          color[channel] = sum + at(x, y, channel);
        });
        sharpness += Math.abs(at(x, y, 1) - at(x + 1, y, 1));
        count += 1;
      }
    }
    // An area must cover at least one pixel, or this divides 0 by 0 and gives NaN.
    return { color: color.map((sum) => sum / count), sharpness: sharpness / count };
  };
}

window.timeFrames = async (count, blurRadius) => {
  const video = { width: 1280, height: 720, frameRate: 20 };
  const [camera] = (await navigator.mediaDevices.getUserMedia({ video })).getVideoTracks();
  if (!camera) throw new Error('No camera');
  // Without a radius the transformer runs with its background effect off, which gives a time to
  // compare with.
  const backgroundDisabled = blurRadius === undefined;
  const options = { backgroundDisabled, blurRadius, assetPaths: visionAssetPaths() };
  const transformer = new OurBackgroundTransformer(options);
  await transformer.init();
  const { readable, writable } = transformer.createStream();
  const [input, output] = [writable.getWriter(), readable.getReader()];
  let pixels = new Uint8Array();
  let sumMs = 0;
  // Starts below zero: a count of 100 sends 108 frames through, and the first 8 are left out of
  // the sum.
  for (let done = -WARM_UP; done < count; done++) {
    // Taken before the clock starts, so the wait for the camera does not count.
    const frame = await takeFrame(camera);
    const startMs = performance.now();
    // Not awaited, because the write may settle only once the output below is read.
    void input.write(frame);
    const { value: drawn } = await output.read();
    if (!drawn) throw new Error('A frame was lost');
    // The buffer is kept from frame to frame and grows only when needed, which keeps allocations
    // out of most measurements.
    if (pixels.length < drawn.allocationSize()) pixels = new Uint8Array(drawn.allocationSize());
    // Copying the pixels out waits until they are drawn, so the time covers the drawing itself and
    // not just its request.
    await drawn.copyTo(pixels);
    drawn.close();
    if (done >= 0) sumMs += performance.now() - startMs;
  }
  transformer.destroy();
  camera.stop();
  return sumMs / count;
};

/** The first masks take longer. */
const WARM_UP = 8;

async function takeFrame(track: MediaStreamTrack): Promise<VideoFrame> {
  const { readable } = new MediaStreamTrackProcessor({ track });
  const reader = readable.getReader();
  const { value } = await reader.read();
  // Ends this reader alone; the track runs on, and the next call makes a processor of its own.
  void reader.cancel();
  if (!value) throw new Error('The camera has ended');
  return value;
}
