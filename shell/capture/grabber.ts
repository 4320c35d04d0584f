import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import type { WebSocket } from 'ws';
import { createFlvSplitter } from './flv';
import { grabOptions, type ScreenArea } from './target';

/** More than this waits in the socket only when the page doesn't keep up. */
const MOST_WAITING_BYTES = 8 << 20;

const SCALING = "scale='trunc(min(1920,iw)/2)*2':-2:out_color_matrix=bt709:out_range=tv";

/** Pages decode in real time: fast pictures count more than small ones. */
const ENCODING = [
  ...['-vf', SCALING, '-pix_fmt', 'yuv420p'],
  // Without these marks the page guesses the colours by the size, and may guess wrong.
  ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
  ...['-color_range', 'tv'],
  ...['-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'zerolatency', '-crf', '20', '-g', '600'],
  ...['-f', 'flv', '-flvflags', 'no_duration_filesize', '-flush_packets', '1', 'pipe:1'],
];

export interface Grabber {
  /** The listener hears nothing of it. */
  stop(): void;
}

/** Sends pictures of a window or of a part of the display until it is stopped or fails. */
export function startGrabber(
  display: string,
  place: number | ScreenArea,
  socket: WebSocket,
  onFailure: (failure: { reason: string; hadPictures: boolean }) => void,
): Grabber {
  const input = ['-probesize', '32', '-analyzeduration', '0', '-fflags', 'nobuffer'];
  const child = spawn(
    'ffmpeg',
    ['-v', 'error', '-nostdin', ...input, ...grabOptions(display, place), ...ENCODING],
    { stdio: ['ignore', 'pipe', 'pipe'] },
  );
  let isStopped = false;
  let hadPictures = false;

  const split = createFlvSplitter((message) => {
    if (isStopped) return;
    hadPictures = true;
    socket.send(message, () => {
      if (socket.bufferedAmount < MOST_WAITING_BYTES) child.stdout.resume();
    });
    // ffmpeg leaves out pictures while nobody takes them.
    if (socket.bufferedAmount >= MOST_WAITING_BYTES) child.stdout.pause();
  });
  child.stdout.on('data', split);

  const complaint = text(child.stderr);
  const fail = async (error?: Error) => {
    if (isStopped) return;
    isStopped = true;
    const reason = error?.message ?? (await complaint).trim().split('\n').at(-1);
    onFailure({ reason: reason || 'ffmpeg ended', hadPictures });
  };
  child.once('error', fail);
  child.once('exit', () => void fail());

  return {
    stop() {
      isStopped = true;
      child.kill('SIGKILL'); // it has nothing to save
    },
  };
}
