/*
 * Times how long it takes from the press on "join" to the first picture and the first sound, in
 * the application and in a bare browser window by turns. A speaker in a page of its own sends a
 * changing picture and a tone all the while, so that both have something to receive. Each round
 * takes the clock at the press and subtracts it from the moments that the page reports. The
 * medians of the two series are then compared.
 */
import { chromium, type Page } from 'playwright-core';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { findEngine } from '../../shell/engine';
import { type Caller, startCaller } from '../../tests/calls/caller';
import { prepareByCode } from '../../tests/meetings/entering';
import {
  enterBareRoom,
  firstPicture,
  firstSound,
  noteFirstPicture,
  noteFirstSound,
  openBareWindow,
  type RoomPage,
  type RoomPlace,
} from './bareWindow';
import { type Figure, median } from './figure';

declare const window: RoomPage & typeof globalThis;

const ROUNDS = 5;

interface Moments {
  pictureMs: number;
  soundMs: number;
}

/** From the press on "join" until somebody enters a meeting who sees and hears the others. */
export async function measureJoining(): Promise<Figure[]> {
  const service = await startTestService();
  // The first joins in the application, the second in the bare window, and the third plans the
  // meeting and is the speaker in it.
  const [ana, bea, ben] = await Promise.all([
    service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' }),
    service.signUp('bea', { preferred_language: 'es' }),
    service.signUp('ben', { preferred_language: 'fr' }),
  ]);
  const { meeting } = await service.planMeeting(ben);
  const code: string = meeting.join_code;
  // The first switch lets the speaker's `AudioContext` run although nobody has clicked in its
  // page; the second lets the peers connect over the loopback interface.
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    args: ['--autoplay-policy=no-user-gesture-required', '--allow-loopback-in-peer-connection'],
  });
  const person = await startCaller(service.origin, ana, 'es');
  try {
    const speaker = await openBareWindow(browser, service.origin);
    // Awaited, so that no round begins while the speaker is still connecting.
    await speaker.evaluate(showAndSound, await askToJoin(service, ben, code));
    // Init scripts run only in documents that load after they were added, so both have to be in
    // place before the first meeting window opens.
    await person.main.context().addInitScript(noteFirstSound);
    await person.main.context().addInitScript(noteFirstPicture);
    const tavio: Moments[] = [];
    const bare: Moments[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      tavio.push(await joinInTavio(person, code));
      // The clock starts before the window opens, so the baseline includes opening it and asking
      // the service for a place.
      const pressedAtMs = Date.now();
      const page = await openBareWindow(browser, service.origin);
      await enterBareRoom(page, await askToJoin(service, bea, code));
      bare.push(await readMoments(page, pressedAtMs));
      await page.close();
    }
    // With medians of 1800 ms in the application and 900 ms in the bare window the figure is kept,
    // as the limit is then 1900 ms.
    const figure = (name: string, kind: keyof Moments): Figure => {
      const value = median(tavio.map((moments) => moments[kind]));
      const baseline = median(bare.map((moments) => moments[kind]));
      return {
        name: `from "join" to the first ${name} of a meeting`,
        value,
        baseline,
        unit: 'ms',
        limit: 'at most 1 s more than a bare window',
        isKept: value <= baseline + 1000,
      };
    };
    return [figure('picture', 'pictureMs'), figure('sound', 'soundMs')];
  } finally {
    await browser.close();
    await person.quit();
    await service.close();
  }
}

/**
 * Prepares first and takes the clock only then, so the way to the join button does not count. It
 * returns once the meeting window has closed, so the next round cannot take that window for its
 * own.
 */
async function joinInTavio(person: Caller, code: string): Promise<Moments> {
  await prepareByCode(person, code);
  const pressedAtMs = Date.now();
  await person.press(person.main, person.texts.meetings.prejoin.join);
  const page = await person.window('meetingWindow');
  await page.waitForLoadState('load');
  const moments = await readMoments(page, pressedAtMs);
  // Waits for the event from before the press, since a window that closes during the press would
  // otherwise be missed.
  const closed = page.waitForEvent('close');
  // The window may be gone before the press is reported.
  await person.press(page, person.texts.call.hangUp).catch(() => {});
  await closed;
  return moments;
}

/**
 * Subtracts a time taken in this process from times taken in the page, so both have to be
 * milliseconds of the same wall clock.
 */
async function readMoments(page: Page, pressedAtMs: number): Promise<Moments> {
  const [pictureAtMs, soundAtMs] = [
    await page.evaluate(firstPicture),
    await page.evaluate(firstSound),
  ];
  return { pictureMs: pictureAtMs - pressedAtMs, soundMs: soundAtMs - pressedAtMs };
}

/**
 * Only the first token is used. Its own address goes before the general one, which steps in if the
 * first is absent or empty.
 */
async function askToJoin(
  service: TestService,
  { token }: TestUser,
  code: string,
): Promise<RoomPlace> {
  const languages = { spoken_language: 'fr', listen_language: 'fr' };
  const path = `/api/scheduled-meetings/by-code/${code}/join`;
  const { body } = await service.request('POST', path, { token, body: languages });
  const { tokens, livekit_url: address } = body.data.join;
  return [tokens[0].url_rtc_base || address, tokens[0].token];
}

/** Runs in a page: a square film and a tone that never pause. */
async function showAndSound([address, pass]: RoomPlace): Promise<void> {
  const room = new window.LivekitClient.Room();
  // The speaker receives no tracks, so those who join give its page nothing to decode.
  await room.connect(address, pass, { autoSubscribe: false });
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 320;
  const drawing = canvas.getContext('2d');
  let frame = 0;
  // A captured canvas yields a new frame only when it is painted, so it is painted ten times a
  // second. The hue moves on by 9 degrees each time and comes round after 40 frames, or 4 seconds.
  setInterval(() => {
    frame += 1;
    if (drawing) drawing.fillStyle = `hsl(${frame * 9} 50% 50%)`;
    drawing?.fillRect(0, 0, 320, 320);
  }, 100);
  const context = new AudioContext();
  const tone = context.createOscillator();
  const output = context.createMediaStreamDestination();
  tone.connect(output);
  tone.start();
  const [film] = canvas.captureStream().getTracks();
  const [sound] = output.stream.getTracks();
  // Tracks made by hand do not say what they are, so they are published with their source. Without
  // simulcast there is a single version of the picture to receive.
  const { Camera, Microphone } = window.LivekitClient.Track.Source;
  if (!film || !sound) return;
  await room.localParticipant.publishTrack(film, { source: Camera, simulcast: false });
  await room.localParticipant.publishTrack(sound, { source: Microphone });
}
