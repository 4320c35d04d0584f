/*
 * Compares the processor time of a group call in Tavio with that of the same kind of call in a
 * bare page of the same engine. Two groups of equal make-up are already talking on one service,
 * Ana's for Tavio and Bea's for the bare page. Tavio joins first, since the bare page copies its
 * window size and the places of its tiles. Both are then measured over the same spans, and a span
 * in which pictures stall on either side is dropped.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { type Caller, startCaller } from '../../tests/calls/caller';
import { addRoomClient, type RoomPage, type RoomPlace } from './bareWindow';
import { type Figure, median } from './figure';
import { readProcessorTime, type SameEngine, startSameEngine } from './sameEngine';

declare const window: RoomPage & typeof globalThis;

const GROUP = 'Viaje';
const SPANS = 5;
const MOST_TRIES = 15;
const SPAN_MS = 10_000;
/** The engine begins with small pictures, until it knows what the line carries. */
const SETTLING_MS = 10_000;
/** Of the ten pictures that each camera films in a second. */
const LEAST_PICTURES = 5;

type Tile = Pick<DOMRect, 'x' | 'y' | 'width' | 'height'>;

/**
 * A group's call of four, translated, beside a window with nothing but the same client, tracks and tiles.
 * Both run at the same time, so that whatever else the computer does weighs on both.
 */
export async function measureGroupCall(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const film = makeFilm(folder);
  const service = await startTestService();
  const ana = await service.signUp('ana', { preferred_language: 'es' });
  const bea = await service.signUp('bea', { preferred_language: 'es' });
  await callGroup(service, GROUP, ana, film);
  // The same film and languages as in the first group, so both sides have equal work.
  const otherGroup = await callGroup(service, 'Otro viaje', bea, film);
  // Who signs in now isn't rung.
  const caller = await startCaller(service.origin, ana, 'es');
  // Declared outside the try, so that the finally can close it if it was started and pass over it
  // if not.
  let bare: SameEngine | undefined;
  try {
    const page = await joinInTavio(caller);
    const tavio = page.context().browser() as Browser;
    const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
    bare = await startSameEngine(tavio, folder, { address: service.origin, ...size });
    await addRoomClient(bare.page);
    const { place } = await joinCall(service, bea, otherGroup);
    // The tiles are read in Tavio's page and laid out in the bare one.
    await bare.page.evaluate(showBareCall, { place, tiles: await page.evaluate(readTiles) });
    await wait(SETTLING_MS);
    const sides = [
      { browser: tavio, page },
      { browser: bare.browser, page: bare.page },
    ] as const;
    const spans: [number, number][] = [];
    for (let tries = 0; spans.length < SPANS; tries += 1) {
      // Gives up after 15 spans of ten seconds when fewer than five of them were good.
      if (tries === MOST_TRIES) throw new Error('The pictures of the call stand still');
      const [one, other] = await Promise.all(sides.map(measureSpan));
      // A pair is kept or dropped as a whole, so the two medians come from the same stretches of
      // time.
      if (one && other) spans.push([one, other]);
    }
    const value = median(spans.map(([milliseconds]) => milliseconds));
    const baseline = median(spans.map(([, milliseconds]) => milliseconds));
    return [
      {
        name: "processor time of a group's call of four, in a second",
        value,
        baseline,
        unit: 'ms',
        limit: 'at most 1.2 times a bare window',
        isKept: value <= baseline * 1.2,
      },
    ];
  } finally {
    await bare?.close();
    await caller.quit();
    await service.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** A call in which everybody talks already but one of the group. Answers the group's id. */
async function callGroup(
  service: TestService,
  name: string,
  missing: TestUser,
  film: Buffer,
): Promise<string> {
  // Three who talk, and the missing one makes four.
  const talking = await Promise.all(
    ['fr', 'de', 'it'].map(async (language) => {
      // Nobody is in two calls at once.
      const member = await service.signUp(`${missing.username}_${language}`, {
        preferred_language: language,
      });
      return { language, member };
    }),
  );
  // Created with the missing user's token, so only the other three are listed as members.
  const created = await service.request('POST', '/api/groups', {
    token: missing.token,
    body: { name, member_ids: talking.map(({ member }) => member.id) },
  });
  const { id } = created.body.group;
  for (const { language, member } of talking) {
    const { room } = await joinCall(service, member, id);
    service.joinSpeaker(room, { identity: member.id, name: member.username, language, film });
  }
  return id;
}

/**
 * Only asks for a place and connects nobody: callGroup passes the room on to a speaker, and the
 * bare page connects with the address and the pass.
 */
async function joinCall(service: TestService, { token }: TestUser, groupId: string) {
  const body = { group_id: groupId, translation_enabled: true };
  const answer = await service.request('POST', '/api/calls/group/join', { token, body });
  const { room_name: room, livekit_url: address, caller_token: pass } = answer.body;
  return { room: String(room), place: [address, pass] as RoomPlace };
}

async function joinInTavio(caller: Caller): Promise<Page> {
  const { groups } = caller.texts;
  await caller.openSetup(GROUP, groups.call.groupCall);
  await caller.main.getByRole('switch').click();
  await caller.press(caller.main, groups.call.startCall);
  const page = await caller.callWindow();
  // videoWidth is 0 until a video knows its picture, so this waits for four tiles that really show
  // something, the caller's own among them.
  await page.waitForFunction(
    () => [...document.querySelectorAll('video')].filter((video) => video.videoWidth).length === 4,
  );
  return page;
}

/** In milliseconds of each second; nothing when a picture stood still, and so cost nothing. */
async function measureSpan({ browser, page }: { browser: Browser; page: Page }) {
  // The pictures are counted outside the two readings of processor time, so that counting them
  // adds little to what is measured.
  const before = { pictures: await page.evaluate(countPictures), at: performance.now() };
  const startedWith = await readProcessorTime(browser);
  await wait(SPAN_MS);
  const spent = (await readProcessorTime(browser)) - startedWith;
  const seconds = (performance.now() - before.at) / 1000;
  const after = await page.evaluate(countPictures);
  // Over 10 s each video needs at least 50 new pictures. Videos are matched by their position in
  // the page.
  const areMoving = after.every(
    (count, at) => count - (before.pictures[at] ?? 0) >= LEAST_PICTURES * seconds,
  );
  // The length is checked too, because a page without videos would pass every. 3 s of processor
  // time in 10 s give 300 ms.
  return areMoving && after.length === 4 ? (1000 * spent) / seconds : undefined;
}

/** What a real service sends for a tile of a quarter of the window. */
function makeFilm(folder: string): Buffer {
  const file = join(folder, 'film.ivf');
  // Four seconds at ten pictures make 40, far fewer than the 999 allowed between key frames.
  const source = ['-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=10', '-t', '4'];
  const codec = ['-c:v', 'libvpx', '-b:v', '500k', '-g', '999', '-auto-alt-ref', '0'];
  // Needs ffmpeg on the PATH, and throws when it is missing or fails.
  execFileSync('ffmpeg', ['-loglevel', 'error', ...source, ...codec, file]);
  return readFileSync(file);
}

/** Runs in a page. */
function countPictures(): number[] {
  return [...document.querySelectorAll('video')].map(
    (video) => video.getVideoPlaybackQuality().totalVideoFrames,
  );
}

/** Runs in a page. */
function readTiles(): Tile[] {
  return [...document.querySelectorAll('video')].map((video) => {
    const { x, y, width, height } = video.getBoundingClientRect();
    return { x, y, width, height };
  });
}

/** Runs in a page: takes the tracks that Tavio takes for somebody who listens in Spanish. */
async function showBareCall(call: { place: RoomPlace; tiles: Tile[] }): Promise<void> {
  document.body.replaceChildren();
  const [address, pass] = call.place;
  const room = new window.LivekitClient.Room();
  // Both handlers are set before connecting, so no track can arrive unheard.
  room.on('trackSubscribed', (track) => {
    document.body.append(track.attach());
  });
  // Only the camera is attached; one's own microphone would be played back.
  room.on('localTrackPublished', ({ track }) => {
    if (track?.kind === 'video') document.body.append(track.attach());
  });
  // Nothing is received until the loop below has chosen. It goes once through those already in the
  // room, which is enough because the speakers joined before.
  await room.connect(address, pass, { autoSubscribe: false });
  for (const { trackPublications } of room.remoteParticipants.values()) {
    for (const publication of trackPublications.values()) {
      const { trackName } = publication;
      // "translator_x_de" is left out, while "translator_x_es" and names without that beginning
      // are taken.
      const isForOthers = trackName.startsWith('translator_') && !trackName.endsWith('_es');
      publication.setSubscribed(!isForOthers);
    }
  }
  await room.localParticipant.setMicrophoneEnabled(true);
  await room.localParticipant.setCameraEnabled(true);
  // Three remote videos and the own camera have to be there before the tiles can be handed out in
  // order.
  while (document.querySelectorAll('video').length < call.tiles.length) {
    await new Promise(requestAnimationFrame);
  }
  for (const [at, video] of document.querySelectorAll('video').entries()) {
    const { x, y, width, height } = call.tiles[at] as Tile;
    video.style.cssText = `position: fixed; left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px; object-fit: cover`;
  }
}
