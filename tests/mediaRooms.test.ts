/*
 * Puts people into a room from real browser pages that run the LiveKit client, and checks that
 * sound, pictures, translations and data reach them, also after a connection has broken. `joinAs`
 * opens and connects a page and gathers on its `window` what arrives; `listenTo` subscribes to a
 * track, `hear` waits for its sound and `read` for a packet. Pages connect without subscribing to
 * anything, so a track must be asked for before it can be heard. The pages of ana and bea stay in
 * the room `call` from test to test, and each test begins with the languages and subscriptions
 * that the earlier ones have left.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type * as Client from 'livekit-client';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { RTCPeerConnection as ServiceConnection } from 'werift';
import { startTestRooms, type TestRooms } from '../service/rooms/testing';
import { findEngine } from '../shell/engine';
import { ownFolders } from './tavio';

/**
 * The path of the file that `require` would load. Run as a plain script in a page, it sets the
 * global `LivekitClient`.
 */
const CLIENT_SCRIPT = createRequire(import.meta.url).resolve('livekit-client');

/** What a person's page has on it. */
interface RoomPage extends Window {
  LivekitClient: typeof Client;
  room: Client.Room;
  packets: Record<string, unknown>[];
  /**
   * In the order of opening, so the last one is the latest line to the service.
   */
  sockets: WebSocket[];
  /** The loudest that has come from a track so far, from 0 to 1. */
  loudness: Record<string, number>;
}
/** Without the older forms of these two. */
interface Connection {
  createOffer(options?: RTCOfferOptions): Promise<RTCSessionDescriptionInit>;
  setLocalDescription(description?: RTCSessionDescriptionInit): Promise<void>;
}
/**
 * For the type checker alone: it lets functions that run inside a page name the fields above. Node
 * itself has no such `window`.
 */
declare const window: RoomPage & typeof globalThis;

let folder: string;
let rooms: TestRooms;
let browser: Browser;
let ana: Page;
let bea: Page;
const left: string[] = [];
/**
 * A spy without a replacement lets the real method run and notes the `this` of each call. That is
 * how a later test gets at the connections on the service's side, so it has to be in place before
 * anybody joins.
 */
const answers = vi.spyOn(ServiceConnection.prototype, 'setRemoteDescription');

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-rooms-'));
  rooms = await startTestRooms();
  rooms.open({ name: 'call', translated: true, onLeft: (identity) => left.push(identity) });
  // A fake device serves as microphone and camera, and sound may start without a click, which the
  // meters in the pages need.
  browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    env: { ...process.env, ...ownFolders(folder) } as Record<string, string>,
    args: [
      '--use-fake-device-for-media-stream=fps=10',
      '--autoplay-policy=no-user-gesture-required',
      '--ignore-certificate-errors',
    ],
  });
  [ana, bea] = await Promise.all([joinAs('ana', 'es'), joinAs('bea', 'en')]);
});

afterAll(async () => {
  // If `beforeAll` failed early, there may be no browser or rooms yet. The folder goes last, since
  // the browser keeps its own folders in it.
  await browser?.close();
  await rooms?.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Joins, and listens to whatever the test asks for. */
async function joinAs(
  identity: string,
  language: string,
  { speaks = true, beforehand = () => {} } = {},
): Promise<Page> {
  const permissions = speaks ? ['microphone', 'camera'] : [];
  const page = await browser.newPage({ ignoreHTTPSErrors: true, permissions });
  // Runs before any script of the page, so the client meets the browser as `beforehand` has
  // changed it. The function is sent over as text and can use nothing from outside itself.
  await page.addInitScript(beforehand);
  await page.addInitScript(() => {
    window.sockets = [];
    // `extends` takes the browser's own class before the new one replaces it. From then on each
    // socket that the client opens is noted, so that `breakLine` can close it from outside.
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL) {
        super(address);
        window.sockets.push(this);
      }
    };
  });
  // Browsers hand out microphone and camera just to pages from a secure origin, so a blank page
  // wouldn't do.
  await page.goto(`https://${rooms.host}`);
  await page.addScriptTag({ path: CLIENT_SCRIPT });
  const person = { name: identity, spokenLanguage: language, listenLanguage: language };
  const pass = rooms.pass({ room: 'call', identity, ...person });
  await page.evaluate(
    async ([address = '', pass = '']) => {
      const { Room, RoomEvent } = window.LivekitClient;
      const room = new Room();
      window.room = room;
      window.packets = [];
      window.loudness = {};
      // Both listeners are there before `connect`, so that nothing which arrives on joining is
      // missed.
      room.on(RoomEvent.DataReceived, (bytes) => {
        window.packets.push(JSON.parse(new TextDecoder().decode(bytes)));
      });
      room.on(RoomEvent.TrackSubscribed, (track, { trackName }) => {
        // Also puts a video element into the page for a camera; the tests on pictures look for it
        // there.
        document.body.append(track.attach());
        if (track.kind !== 'audio') return;
        const context = new AudioContext();
        const meter = context.createAnalyser();
        const stream = new MediaStream([track.mediaStreamTrack]);
        context.createMediaStreamSource(stream).connect(meter);
        const samples = new Float32Array(meter.fftSize);
        // Keeps the highest peak so far, so that a short word isn't missed between two looks:
        // peaks of 0.04, 0.3 and 0.1 leave 0.3. The meter holds 2048 samples, about 43 ms at
        // 48,000 a second, so looking every 20 ms leaves no gap.
        setInterval(() => {
          meter.getFloatTimeDomainData(samples);
          window.loudness[trackName] = Math.max(window.loudness[trackName] ?? 0, ...samples);
        }, 20);
      });
      // Without this the client would subscribe to each track by itself, and the tests couldn't
      // tell who had asked for what.
      await room.connect(address, pass, { autoSubscribe: false });
    },
    [rooms.addressFor(rooms.host), pass],
  );
  if (speaks) await page.evaluate(() => window.room.localParticipant.setMicrophoneEnabled(true));
  return page;
}

/** Subscribes to one track of a participant, as soon as that is there. */
async function listenTo(page: Page, identity: string, trackName: string): Promise<void> {
  // The function runs again and again in the page until it returns true. While the participant or
  // the track is missing it finds nothing; the run that finds the track also subscribes to it.
  await page.waitForFunction(
    ([identity = '', trackName]) => {
      const tracks = window.room.remoteParticipants.get(identity)?.trackPublications.values() ?? [];
      const track = [...tracks].find((candidate) => candidate.trackName === trackName);
      track?.setSubscribed(true);
      return track !== undefined;
    },
    [identity, trackName],
  );
}

async function hear(page: Page, trackName: string): Promise<void> {
  // A track that hasn't been measured yet counts as 0, that is, as silence.
  await page.waitForFunction((name) => (window.loudness[name] ?? 0) > 0.1, trackName);
}

/** Until the client is back. What came before no longer counts as heard. */
async function breakLine(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { RoomEvent } = window.LivekitClient;
    // Listening begins before the socket is closed, or the return could be missed. The meters run
    // on, so a later `hear` needs no new `listenTo`, just new sound.
    const back = new Promise<void>((resolve) => window.room.once(RoomEvent.Reconnected, resolve));
    window.sockets.at(-1)?.close();
    await back;
    window.loudness = {};
  });
}

async function read(page: Page, wanted: Record<string, unknown>): Promise<void> {
  // One packet must have each wanted field with the same value; further fields don't matter.
  // Packets are never cleared, so one that came before the call counts as well.
  await page.waitForFunction(
    (wanted) =>
      window.packets.some((packet) =>
        Object.entries(wanted).every(([name, value]) => packet[name] === value),
      ),
    wanted,
  );
}

it('lets people hear and read each other in their own language', async () => {
  // The translated voice comes from a participant of its own, named after the room and the
  // speaker: `translator_call#ana` speaks for ana in `call`, with a track for each language.
  await listenTo(bea, 'translator_call#ana', 'translator_voice_en');
  await hear(bea, 'translator_voice_en');
  const words = { source_user: 'ana', source_language: 'es', language: 'en' };
  await read(bea, { type: 'translation_text', ...words });

  // The old track ends and the new one begins at the same moment.
  rooms.setLanguages('call', 'bea', { listenLanguage: 'fr' });
  // The French voice is another track, so the subscription to the English one doesn't cover it.
  await listenTo(bea, 'translator_call#ana', 'translator_voice_fr');
  await hear(bea, 'translator_voice_fr');
});

it('lets somebody listen who may not use a microphone, also after a broken connection', async () => {
  const cai = await joinAs('cai', 'en', { speaks: false });
  await listenTo(cai, 'translator_call#ana', 'translator_voice_en');
  await hear(cai, 'translator_voice_en');
  await breakLine(cai);
  await hear(cai, 'translator_voice_en');
  // Leaves the room to ana and bea again, which a later test counts on when it compares the people
  // in it.
  await cai.evaluate(() => window.room.disconnect());
});

it('follows the language that somebody declares', async () => {
  await bea.evaluate(() => {
    // The declaration names ana, but it is bea who sends it, and the packet awaited below has bea
    // speaking German. So the sender counts, not the name in the packet.
    const declaration = { type: 'language_declaration', identity: 'ana', language: 'de' };
    const bytes = new TextEncoder().encode(JSON.stringify(declaration));
    const options = { reliable: true, topic: 'tavio.language' };
    return window.room.localParticipant.publishData(bytes, options);
  });
  await read(ana, { type: 'translation_text', source_user: 'bea', source_language: 'de' });
});

it('goes on after a broken connection as if nothing had happened', async () => {
  await breakLine(bea);
  rooms.send('call', 'test', { type: 'news' }, ['bea']);
  await read(bea, { type: 'news' });
  await hear(bea, 'translator_voice_fr');
  // Nobody may be lost or stand there twice after the new connection.
  expect(rooms.people('call').sort()).toEqual(['ana', 'bea']);
});

it('knows once a line is back what somebody chose to hear as it broke', async () => {
  await bea.evaluate(() => {
    const { RoomEvent } = window.LivekitClient;
    const back = new Promise<void>((resolve) => window.room.once(RoomEvent.Reconnected, resolve));
    // Taken before the line breaks, so the choices below are made for those who were there at that
    // moment.
    const people = [...window.room.remoteParticipants.values()];
    void window.room.simulateScenario('signal-reconnect');
    // Until the new line opens, the client drops what it is to ask for.
    for (const { identity, trackPublications } of people) {
      for (const track of trackPublications.values()) track.setSubscribed(identity === 'ana');
    }
    return back;
  });
  await hear(bea, '');
  // Of everyone but ana no track may be left. That includes `translator_call#ana`, whose identity
  // is a different one, so its French voice has to be asked for again later.
  await bea.waitForFunction(() =>
    [...window.room.remoteParticipants.values()].every(
      ({ identity, trackPublications }) =>
        identity === 'ana' || [...trackPublications.values()].every(({ track }) => !track),
    ),
  );
});

it('shows the camera', async () => {
  await ana.evaluate(() =>
    window.room.localParticipant.setCameraEnabled(true, {}, { name: 'camera' }),
  );
  await listenTo(bea, 'ana', 'camera');
  // The width stays 0 until the video knows the size of its picture, so more than 0 means that
  // media has come through.
  await bea.waitForFunction(() => (document.querySelector('video')?.videoWidth ?? 0) > 0);
});

it('has people come anew whom it can no longer read, and takes none of them for gone', async () => {
  // Emptied in place, because `onLeft` adds to this same array and people of earlier tests may be
  // in it.
  left.length = 0;
  const pages = [ana, bea];
  // Not awaited yet: these promises settle when the lines are back, and what breaks them comes
  // just below.
  const back = pages.map((page) =>
    page.evaluate(() => {
      // An old element would keep its width and pass for a new picture further down.
      document.querySelector('video')?.remove();
      const { RoomEvent } = window.LivekitClient;
      return new Promise<void>((resolve) => window.room.once(RoomEvent.Reconnected, resolve));
    }),
  );
  // As after too many lost packets where their numbers begin anew: the two count the rounds otherwise.
  for (const { dtlsTransports } of new Set(answers.mock.contexts as ServiceConnection[])) {
    const states = dtlsTransports[0]?.srtp?.remoteContext.srtpSSRCStates ?? {};
    // SRTP numbers packets with 16 bits and counts the rounds beside them; both go into the check
    // of each packet. With one round too many, packet 5 of round 0 is taken for 65,541, so the
    // check fails and the service can read nothing more from that sender.
    for (const state of Object.values(states)) state.rolloverCounter += 1;
  }
  await Promise.all(back);
  await bea.evaluate(() => {
    window.loudness = {};
  });
  await listenTo(bea, 'translator_call#ana', 'translator_voice_fr');
  await hear(bea, 'translator_voice_fr');
  await listenTo(bea, 'ana', 'camera');
  await bea.waitForFunction(() => (document.querySelector('video')?.videoWidth ?? 0) > 0);
  // Both have come anew, yet `onLeft` may not have been called for either.
  expect(left).toEqual([]);
});

it('carries the media of browsers that offer it in another form', async () => {
  const dan = await joinAs('dan', 'en', { beforehand: offerOtherwise });
  await dan.evaluate(() =>
    window.room.localParticipant.setCameraEnabled(true, {}, { name: "dan's camera" }),
  );
  await listenTo(ana, 'dan', "dan's camera");
  await ana.waitForFunction(() => (document.querySelector('video')?.videoWidth ?? 0) > 0);
  await listenTo(ana, 'translator_call#dan', 'translator_voice_es');
  await hear(ana, 'translator_voice_es');
  await listenTo(dan, 'bea', '');
  await listenTo(dan, 'translator_call#ana', 'translator_voice_en');
  await hear(dan, '');
  await hear(dan, 'translator_voice_en');
  await dan.evaluate(() => window.room.disconnect());
});

it('hears a sample person in both languages', async () => {
  const chloe = rooms.joinSpeaker('call', { identity: 'chloe', name: 'Chloé', language: 'fr' });
  await listenTo(ana, 'chloe', 'microphone');
  await listenTo(ana, 'translator_call#chloe', 'translator_voice_es');
  await hear(ana, 'microphone');
  await hear(ana, 'translator_voice_es');
  // The words as spoken and their translation come as packets of different types, and ana has to
  // get both.
  await read(ana, { type: 'original_transcript', original_text: 'Bonjour, comment vas-tu ?' });
  await read(ana, { type: 'translation_text', text: 'Hola, ¿cómo estás?' });
  chloe.leave();
  // Her translator is a participant of its own, so it has to leave the room as well when she does.
  await ana.waitForFunction(() => !window.room.remoteParticipants.has('translator_call#chloe'));
});

/**
 * Not every browser names a track as it is called in the page, and some offer each section but the first
 * on port 0 until there is a connection.
 */
function offerOtherwise(): void {
  // Changed on the prototype, so that it holds for each connection of the page. The browser's own
  // methods are kept and called with the right `this`.
  const connection = RTCPeerConnection.prototype as unknown as Connection;
  const { createOffer, setLocalDescription } = connection;
  connection.createOffer = async function (options) {
    const offer = await createOffer.call(this, options);
    // Cuts before each line that begins with `m=` and keeps that line with its section. An offer
    // with data, sound and picture gives four pieces: the general part, the first section, which
    // stays as it is, and two others.
    const [start, first, ...others] = (offer.sdp ?? '').split(/^(?=m=)/m);
    // `m=audio 9 …` becomes `m=audio 0 …` with the line `a=bundle-only` below it. Sections that
    // are neither sound nor picture don't match and stay unchanged.
    const changed = others.map((section) =>
      section.replace(/^(m=(?:audio|video)) 9 (.*\r\n)/, '$1 0 $2a=bundle-only\r\n'),
    );
    // Puts the name of the track in braces: `a=msid:s t` becomes `a=msid:s {t}`.
    const sdp = [start, first, ...changed].join('').replace(/^(a=msid:\S+) (\S+)/gm, '$1 {$2}');
    return { type: 'offer', sdp };
  };
  connection.setLocalDescription = function (description) {
    // Takes the three changes back, so that the engine gets its offer in the form it made it in. A
    // call without a description is passed on without one.
    const sdp = description?.sdp
      ?.replace(/^(m=(?:audio|video)) 0 /gm, '$1 9 ')
      .replace(/^a=bundle-only\r\n/gm, '')
      .replace(/^(a=msid:\S+) \{(\S+)\}/gm, '$1 $2');
    return setLocalDescription.call(this, description && { type: description.type, sdp });
  };
}
