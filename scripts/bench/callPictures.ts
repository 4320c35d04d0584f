import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { TwoCallers } from '../../tests/calls/twoCallers';
import type { Figure } from './figure';

const LEAST = 18;
const SECONDS = 10;
const SETTLING_MS = 10_000;

/** How many of the pictures of a camera arrive at the other end, at full size. */
export async function measureCallPictures({ ana, ben }: TwoCallers): Promise<Figure[]> {
  await ana.main.context().addInitScript(filmSmoothly);
  await ana.openSetup('ben', ana.texts.chat.videoCall);
  await ana.press(ana.main, ana.texts.call.videoCallTo.replace('{{name}}', 'ben'));
  await ben.press(ben.main, ben.texts.incomingCall.accept);
  const [anasWindow, bensWindow] = [await ana.callWindow(), await ben.callWindow()];
  // Hers is the only picture then.
  await ben.press(bensWindow, ben.texts.call.videoOff);
  // The engine begins with small pictures, until it knows what the line carries.
  await wait(SETTLING_MS);
  const [sent, arrived] = await Promise.all([count(anasWindow), count(bensWindow)]);
  const closed = anasWindow.waitForEvent('close');
  await ana.press(anasWindow, ana.texts.call.endCall);
  await closed;
  return [
    {
      name: `pictures that arrive from a camera of 1280 × 720, as ${arrived.size}`,
      value: arrived.rate,
      baseline: sent.rate,
      unit: 'frames/s',
      limit: `at least ${LEAST} of 20`,
      isKept: arrived.rate >= LEAST && arrived.size === sent.size,
    },
  ];
}

const count = (page: Page) => page.evaluate(countPictures, SECONDS);

/** Runs in a page, for the liveliest video there. */
async function countPictures(seconds: number): Promise<{ rate: number; size: string }> {
  const videos = [...document.querySelectorAll('video')];
  const before = videos.map((video) => video.getVideoPlaybackQuality().totalVideoFrames);
  const startedAtMs = performance.now();
  await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
  const tookSeconds = (performance.now() - startedAtMs) / 1000;
  return videos
    .map((video, index) => ({
      rate: (video.getVideoPlaybackQuality().totalVideoFrames - (before[index] ?? 0)) / tookSeconds,
      size: `${video.videoWidth} × ${video.videoHeight}`,
    }))
    .reduce((one, other) => (other.rate > one.rate ? other : one));
}

/** Runs in a page before its own scripts: the engine's fake camera is slower than a real one. */
function filmSmoothly(): void {
  const { mediaDevices } = navigator;
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (wanted) => {
    if (!wanted?.video) return open(wanted);
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [1280, 720];
    const drawing = canvas.getContext('2d');
    let frame = 0;
    setInterval(() => {
      frame += 1;
      if (drawing) drawing.fillStyle = `hsl(${frame * 3} 50% 50%)`;
      drawing?.fillRect((frame * 16) % 1280, 0, 320, 720);
    }, 50);
    const film = canvas.captureStream();
    if (wanted.audio) {
      for (const track of (await open({ audio: wanted.audio })).getTracks()) film.addTrack(track);
    }
    return film;
  };
}
