import { execFile } from 'node:child_process';
import { pngAddress } from './png';
import { grabOptions, type ScreenArea } from './target';

const PATIENCE_MS = 5000;
const LARGEST_PICTURE_BYTES = 4 << 20;

/** The address of a picture of at most that size, empty when none can be had. */
export function takeThumbnail(
  display: string,
  what: number | ScreenArea,
  size: { width: number; height: number },
): Promise<string> {
  const scale = `scale=${size.width}:${size.height}:force_original_aspect_ratio=decrease`;
  const command = [
    ...['-v', 'error', '-nostdin', '-draw_mouse', '0', ...grabOptions(display, what)],
    ...['-frames:v', '1', '-vf', scale, '-c:v', 'png', '-f', 'image2pipe', 'pipe:1'],
  ];
  const limits = { timeout: PATIENCE_MS, maxBuffer: LARGEST_PICTURE_BYTES };
  return new Promise((resolve) => {
    execFile('ffmpeg', command, { encoding: 'buffer', ...limits }, (error, picture) => {
      resolve(error || picture.length === 0 ? '' : pngAddress(picture));
    });
  });
}
