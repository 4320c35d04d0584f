import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import de from '../../locales/de.json';
import es from '../../locales/es.json';
import fr from '../../locales/fr.json';
import type { TestUser } from '../../service/testing';
import { startTavio, type Tavio } from '../tavio';

/** Crowded computers are slow, and whoever is gone without a word keeps their place for 20 s. */
export const PATIENCE = { timeout: 60_000, interval: 200 };
const TEXTS = { de, es, fr };

export interface ListeningPage extends Window {
  /** Everything that plays in this window, or did. */
  players: HTMLAudioElement[];
  /** Every microphone and camera that this window has opened. */
  openedDevices: MediaStreamTrack[];
}
declare const window: ListeningPage & typeof globalThis;

export type Caller = Awaited<ReturnType<typeof startCaller>>;

/** Somebody at a computer with a microphone, who speaks a language all the time. */
export async function startCaller(
  apiOrigin: string,
  { email, password }: TestUser,
  language: keyof typeof TEXTS,
  env: Record<string, string> = {},
) {
  const texts = TEXTS[language];
  const folder = mkdtempSync(join(tmpdir(), 'tavio-caller-'));
  const speech = writeSpeech(folder, language);
  const tavio: Tavio = await startTavio({
    apiOrigin,
    env: { TAVIO_MICRO_FALSO: speech, ...env },
  });
  const main = await tavio.page();
  await Promise.all([main.evaluate(keepPlayers), main.context().addInitScript(keepPlayers)]);
  const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
  async function signIn(): Promise<void> {
    // The window speaks the computer's language until somebody has signed in.
    await main.locator('input[type=email]').fill(email);
    await main.locator('input[type=password]').fill(password);
    await main.keyboard.press('Enter');
    await main.getByRole('link', { name: texts.tabs.account }).waitFor(PATIENCE);
  }
  await signIn();
  const windowsOf = (role: string) =>
    main
      .context()
      .pages()
      .filter((page) => new URL(page.url()).searchParams.has(role));

  return {
    texts,
    main,
    window: tavio.page,
    callWindow: () => tavio.page('callWindow'),
    closeCallWindow: () =>
      main.evaluate(() => Reflect.get(window, 'desktopApi').callWindow.close()),
    /** Waits until there is no window of a call. */
    hasNoCallWindow: () => expect.poll(() => windowsOf('callWindow').length, PATIENCE).toBe(0),
    /** Those through which two people at this computer take part. */
    hiddenWindows: () => windowsOf('participantWindow'),

    signIn,
    async signOut(): Promise<void> {
      await main.getByRole('link', { name: texts.tabs.account }).click();
      await button(main, texts.account.sections.logout).click();
    },
    fallAsleep: tavio.fallAsleep,
    wakeUp: tavio.wakeUp,
    /** As a crash does. */
    kill: () => void tavio.process.kill('SIGKILL'),
    async quit(): Promise<void> {
      await tavio.quit();
      rmSync(folder, { recursive: true, force: true });
    },
    press: (page: Page, name: string) => button(page, name).click(),

    /** From the conversation to the set-up of a call. */
    async openSetup(name: string, call = texts.chat.call): Promise<void> {
      const conversations = main.getByRole('list', { name: texts.tabs.messages });
      await conversations.getByRole('button', { name }).first().click();
      await button(main, call).click();
    },

    /** Waits until exactly these voices are heard, each at its volume in percent. */
    async hears(page: Page, ...percents: number[]): Promise<void> {
      const wanted = percents.toSorted((one, other) => one - other);
      await expect.poll(() => page.evaluate(volumesOfVoices), PATIENCE).toEqual(wanted);
    },

    /** The volumes of the voices that are heard now, in percent. */
    voicesIn: (page: Page) => page.evaluate(volumesOfVoices),

    /** The names of the devices from which this window is heard. */
    hearsWith: (page: Page) => page.evaluate(namesOfSpeakers),

    /** Whether this window still has a microphone open, or a camera. */
    isListenedTo: (page: Page) =>
      page.evaluate(() => window.openedDevices.some(({ readyState }) => readyState === 'live')),

    /** Waits until so many pictures move, the person's own included. */
    async sees(page: Page, count: number): Promise<void> {
      await expect.poll(() => page.evaluate(countMovingPictures), PATIENCE).toBe(count);
    },
  };
}

/** Runs in a page before its own scripts. */
export function keepPlayers(): void {
  window.players = [];
  const { createElement } = document;
  document.createElement = (name: string, options?: ElementCreationOptions) => {
    const element = createElement.call(document, name, options);
    if (element instanceof HTMLAudioElement) window.players.push(element);
    return element;
  };
  window.openedDevices = [];
  // A blank page has no devices.
  if (!window.isSecureContext) return;
  const { getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.getUserMedia = async function (wishes) {
    const stream = await getUserMedia.call(this, wishes);
    window.openedDevices.push(...stream.getTracks());
    return stream;
  };
}

/** In percent, without those from which nothing comes. */
async function volumesOfVoices(): Promise<number[]> {
  const context = new AudioContext();
  const playing = window.players.filter(({ srcObject, paused }) => srcObject && !paused);
  const meters = playing.map(({ srcObject }) => {
    const meter = context.createAnalyser();
    context.createMediaStreamSource(srcObject as MediaStream).connect(meter);
    return meter;
  });
  const samples = new Float32Array(2048);
  const loudness = meters.map(() => 0);
  // Long enough to hear somebody who takes a breath.
  for (let times = 0; times < 50; times += 1) {
    await new Promise((resolve) => setTimeout(resolve, 20));
    for (const [index, meter] of meters.entries()) {
      meter.getFloatTimeDomainData(samples);
      loudness[index] = Math.max(loudness[index] ?? 0, ...samples);
    }
  }
  await context.close();
  return playing
    .filter(({ volume }, index) => volume > 0 && (loudness[index] ?? 0) > 0.05)
    .map(({ volume }) => Math.round(volume * 100))
    .sort((one, other) => one - other);
}

async function countMovingPictures(): Promise<number> {
  const videos = [...document.querySelectorAll('video')];
  const [width, height] = [64, 36];
  const canvas = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  const look = () =>
    videos.map((video) => {
      canvas?.drawImage(video, 0, 0, width, height);
      return canvas?.getImageData(0, 0, width, height).data.join();
    });
  const before = look();
  const moving = new Set<number>();
  // A crowded computer draws one picture a second.
  for (let times = 0; times < 10 && moving.size < videos.length; times += 1) {
    await new Promise((resolve) => setTimeout(resolve, 200));
    for (const [index, picture] of look().entries()) {
      if (picture !== before[index]) moving.add(index);
    }
  }
  return moving.size;
}

async function namesOfSpeakers(): Promise<(string | undefined)[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return window.players.map(
    ({ sinkId }) => devices.find(({ deviceId }) => deviceId === sinkId)?.label,
  );
}

/** What one of the sample people says, as a file that a fake microphone repeats. */
export function writeSpeech(folder: string, language: string): string {
  const phrases = new URL(`../../service/rooms/voices/${language}.ogg`, import.meta.url);
  const speech = join(folder, 'speech.wav');
  execFileSync('ffmpeg', ['-loglevel', 'error', '-i', fileURLToPath(phrases), speech]);
  return speech;
}
