import { createRequire } from 'node:module';
import type * as Client from 'livekit-client';
import type { Browser, Page } from 'playwright-core';
import { keepPlayers } from '../../tests/calls/caller';

const CLIENT_SCRIPT = createRequire(import.meta.url).resolve('livekit-client');

/** A page with the client of media rooms. */
export interface RoomPage extends Window {
  LivekitClient: typeof Client;
  players: HTMLAudioElement[];
  /** By the computer's clock. */
  firstSoundAtMs: Promise<number>;
  firstPictureAtMs: Promise<number>;
}
declare const window: RoomPage & typeof globalThis;

/** Where a room is, and the pass for it. */
export type RoomPlace = readonly [address: string, pass: string];

/** With nothing but the client of media rooms, on the service's own page. */
export async function openBareWindow(browser: Browser, origin: string): Promise<Page> {
  const page = await browser.newPage({ ignoreHTTPSErrors: true });
  await page.addInitScript(keepPlayers);
  await page.addInitScript(noteFirstSound);
  await page.addInitScript(noteFirstPicture);
  await page.goto(origin);
  await addRoomClient(page);
  return page;
}

export async function addRoomClient(page: Page): Promise<void> {
  await page.addScriptTag({ path: CLIENT_SCRIPT });
}

/** Takes everything that the people there send. */
export async function enterBareRoom(page: Page, place: RoomPlace): Promise<void> {
  await page.evaluate(async ([address, pass]) => {
    const room = new window.LivekitClient.Room();
    room.on('trackSubscribed', (track) => document.body.append(track.attach()));
    // The local service leaves it to each client what it takes.
    room.on('trackPublished', (publication) => publication.setSubscribed(true));
    await room.connect(address, pass, { autoSubscribe: false });
    for (const { trackPublications } of room.remoteParticipants.values()) {
      for (const publication of trackPublications.values()) publication.setSubscribed(true);
    }
  }, place);
}

/** Runs in a page before its own scripts. */
export function noteFirstSound(): void {
  window.firstSoundAtMs = new Promise((resolve) => {
    const meters = new Map<HTMLAudioElement, AnalyserNode>();
    const samples = new Float32Array(2048);
    let context: AudioContext | undefined;
    const timer = setInterval(() => {
      for (const player of window.players) {
        if (!player.srcObject || player.paused) continue;
        let meter = meters.get(player);
        if (!meter) {
          context ??= new AudioContext();
          meter = context.createAnalyser();
          context.createMediaStreamSource(player.srcObject as MediaStream).connect(meter);
          meters.set(player, meter);
        }
        meter.getFloatTimeDomainData(samples);
        if (Math.max(...samples) < 0.01) continue;
        clearInterval(timer);
        void context?.close();
        resolve(Date.now());
        return;
      }
    }, 10);
  });
}

/** Runs in a page before its own scripts. A square picture is somebody else's: no camera films so. */
export function noteFirstPicture(): void {
  window.firstPictureAtMs = new Promise((resolve) => {
    const timer = setInterval(() => {
      for (const video of document.querySelectorAll('video')) {
        if (video.videoWidth === 0 || video.videoWidth !== video.videoHeight) continue;
        if (video.getVideoPlaybackQuality().totalVideoFrames === 0) continue;
        clearInterval(timer);
        resolve(Date.now());
        return;
      }
    }, 10);
  });
}

/** Runs in a page. */
export function firstSound(): Promise<number> {
  return window.firstSoundAtMs;
}

/** Runs in a page. */
export function firstPicture(): Promise<number> {
  return window.firstPictureAtMs;
}
