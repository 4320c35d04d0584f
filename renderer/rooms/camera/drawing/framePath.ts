import { wait } from '../../../core/helpers';

/** Out of the camera and into a track again, frame by frame. */
interface FramePath {
  frames: ReadableStream<VideoFrame>;
  drawn: WritableStream<VideoFrame>;
  /** What is drawn. */
  track: MediaStreamTrack;
}

export function openFramePath(camera: MediaStreamTrack): FramePath {
  if (!('MediaStreamTrackProcessor' in window)) return { frames: film(camera), ...paint() };
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const frames = new MediaStreamTrackProcessor({ track: camera }).readable;
  return { frames, drawn: track.writable, track };
}

const LONGEST_PAUSE_MS = 100;

/** Not every browser of a guest gives the frames themselves: there a film of the camera is played. */
function film(camera: MediaStreamTrack): ReadableStream<VideoFrame> {
  const video = document.createElement('video');
  video.muted = true;
  video.playsInline = true;
  video.srcObject = new MediaStream([camera]);
  return new ReadableStream(
    {
      start: () => video.play(),
      async pull(frames) {
        const next = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
        // A page behind another tab is told of no pictures.
        await Promise.race([next, wait(LONGEST_PAUSE_MS)]);
        frames.enqueue(new VideoFrame(video, { timestamp: performance.now() * 1000 }));
      },
      cancel() {
        video.srcObject = null;
      },
    },
    // None waits: by its turn it would be old.
    { highWaterMark: 0 },
  );
}

function paint(): Pick<FramePath, 'drawn' | 'track'> {
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  const [track] = canvas.captureStream().getVideoTracks();
  if (!context || !track) throw new Error('This canvas can not be filmed');
  const drawn = new WritableStream<VideoFrame>({
    write(frame) {
      const { displayWidth: width, displayHeight: height } = frame;
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== height) canvas.height = height;
      context.drawImage(frame, 0, 0);
      frame.close();
    },
  });
  return { drawn, track };
}

declare global {
  /** The camera's frames, one by one. The latest replaces one that nobody has taken yet. */
  class MediaStreamTrackProcessor {
    constructor(init: { track: MediaStreamTrack });
    readonly readable: ReadableStream<VideoFrame>;
  }
  /** A track made of frames. */
  class MediaStreamTrackGenerator extends MediaStreamTrack {
    constructor(init: { kind: 'video' });
    readonly writable: WritableStream<VideoFrame>;
  }
  interface MediaStreamTrackProcessor {}
  interface MediaStreamTrackGenerator extends MediaStreamTrack {}
}
