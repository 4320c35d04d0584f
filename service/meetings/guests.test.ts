import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { io } from 'socket.io-client';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { findCheckout } from '../checkout';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestService, type TestUser } from '../testing';

const fake = createFakeRooms();
const guestPageFolder = mkdtempSync(join(tmpdir(), 'tavio-guest-page-'));
const letters: { to: string; link: string }[] = [];
let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  cpSync(join(findCheckout(), 'resources', 'page'), guestPageFolder, { recursive: true });
  mkdirSync(join(guestPageFolder, 'assets'));
  writeFileSync(join(guestPageFolder, 'guest.html'), '<html><head></head></html>');
  writeFileSync(join(guestPageFolder, 'assets', 'guest.js'), 'start()');
  service = await startTestService({
    mediaRooms: fake.rooms,
    guestPageFolder,
    sendMail: (letter) => letters.push(letter),
  });
  ana = await service.signUp('ana', { preferred_language: 'es' });
  ben = await service.signUp('ben');
});
afterAll(async () => {
  await service.close();
  rmSync(guestPageFolder, { recursive: true });
});

const ask = (token: string, method: string, path: string, body?: unknown) =>
  service.request(method, `/api${path}`, { token, body });
const askMeeting = async (token: string, method: string, path: string, body?: unknown) =>
  (await ask(token, method, `/scheduled-meetings${path}`, body)).body;

const plan = (settings?: object) => service.planMeeting(ana, settings);

async function knock(code: string, more: object = {}) {
  const guest = { display_name: 'Zoe', spoken_language: 'fr', listen_language: 'fr', ...more };
  return askMeeting('', 'POST', `/by-code/${code}/guest-join`, guest);
}

async function open(token: string) {
  const socket = service.connect('/messaging', token);
  await next(socket, 'connect');
  return socket;
}

it('has guests wait until they are let in or refused', async () => {
  const { meeting } = await plan();
  const anas = await open(ana.token);
  const waiting = next(anas, 'meeting_lobby_waiting');
  const { join, languages } = (await knock(meeting.join_code)).data;
  expect(languages).toHaveProperty('es');
  expect(join).toMatchObject({
    in_lobby: true,
    tokens: [],
    active_participants: [],
    participant_identity: expect.stringMatching(/^guest_[0-9a-f]{6,}$/),
  });
  const pass = join.guest_jwt;
  expect(await waiting).toMatchObject({ meeting_id: meeting.id });
  const lobby = await askMeeting(ana.token, 'GET', `/${meeting.id}/lobby`);
  expect(lobby.data.waiting).toMatchObject([
    { participant_identity: join.participant_identity, display_name: 'Zoe', spoken_language: 'fr' },
  ]);

  const poll = `/token?code=${meeting.join_code}&spoken_language=fr&listen_language=fr`;
  expect((await askMeeting(pass, 'GET', poll)).error).toBe('IN_LOBBY');
  const declared = await askMeeting(pass, 'POST', `/${meeting.id}/declare-language`, {});
  expect(declared.error).toBe('IN_LOBBY');
  const zoes = await open(pass);
  const refused = next(zoes, 'message_error');
  const message = { id: 'm1', type: 'text', conversation_type: 'meeting', text: 'Hello?' };
  zoes.emit('send_message', { ...message, meeting_id: meeting.id });
  expect(await refused).toMatchObject({ error: 'in_lobby' });

  const decide = (admit: boolean) =>
    askMeeting(ana.token, 'POST', `/${meeting.id}/lobby/${join.participant_identity}/admit`, {
      admit,
    });
  const denied = next(zoes, 'meeting_guest_denied');
  await decide(false);
  expect(await denied).toMatchObject({ participant_identity: join.participant_identity });
  expect((await ask(pass, 'GET', `/scheduled-meetings${poll}`)).status).toBe(403);
  expect((await decide(true)).error).toBe('NOT_WAITING');

  const again = (await knock(meeting.join_code, { guest_jwt: pass })).data.join;
  expect(again.participant_identity).toBe(join.participant_identity);
  const admitted = next(zoes, 'meeting_guest_admitted');
  await decide(true);
  const room = `meeting_${meeting.join_code}`;
  expect(await admitted).toMatchObject({
    meeting_id: meeting.id,
    participant_identity: join.participant_identity,
    room_name: room,
    tokens: [{ token: `${room}:${join.participant_identity}:fr` }],
    guest_jwt: expect.any(String),
  });
  expect((await askMeeting(pass, 'GET', poll)).data).toMatchObject({ in_lobby: false });
});

it('has only those come back unasked whom somebody has let in', async () => {
  const { meeting } = await plan({ lobby_enabled: false });
  const code = meeting.join_code;
  const { join } = (await knock(code)).data;
  const isWaiting = async (more: object = {}) =>
    (await knock(code, { guest_jwt: join.guest_jwt, ...more })).data.join.in_lobby;
  const decide = (admit: boolean) =>
    askMeeting(ana.token, 'POST', `/${meeting.id}/lobby/${join.participant_identity}/admit`, {
      admit,
    });
  const close = () => askMeeting(ana.token, 'PATCH', `/${meeting.id}`, { lobby_enabled: true });

  const room = `meeting_${code}`;
  fake.enter(room, join.participant_identity);
  await close();
  const poll = () => askMeeting(join.guest_jwt, 'GET', `/token?code=${code}`);
  expect((await poll()).data).toMatchObject({ in_lobby: false });
  expect(await isWaiting()).toBe(false);
  fake.leave(room, join.participant_identity);
  expect((await poll()).error).toBe('DENIED');

  expect(await isWaiting()).toBe(true);
  await decide(true);
  expect(await isWaiting()).toBe(false);
  expect(await isWaiting({ display_name: 'Ana' })).toBe(true);
  await decide(false);
  expect(await isWaiting()).toBe(true);
  // Nobody has decided on those for whom the door opens by itself.
  await askMeeting(ana.token, 'PATCH', `/${meeting.id}`, { lobby_enabled: false });
  await close();
  expect(await isWaiting()).toBe(true);
});

it('begins no meeting for a guest who knocked long ago', async () => {
  const { meeting } = await plan();
  const { join } = (await knock(meeting.join_code)).data;
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  const changes = { lobby_enabled: false };
  const opened = await askMeeting(ana.token, 'PATCH', `/${meeting.id}`, changes);
  vi.useRealTimers();
  const now = (await askMeeting(ana.token, 'GET', `/${meeting.id}`)).data.meeting;
  expect([opened.success, now.status]).toEqual([true, 'scheduled']);
  // Whoever comes back finds the door open.
  const poll = `/token?code=${meeting.join_code}`;
  expect((await askMeeting(join.guest_jwt, 'GET', poll)).data).toMatchObject({ in_lobby: false });
});

it('gives guests their own meeting and nothing else', async () => {
  const { meeting } = await plan({ lobby_enabled: false, invite_users: [ben.id] });
  const other = (await plan({ lobby_enabled: false })).meeting;
  const { join } = (await knock(meeting.join_code)).data;
  const pass = join.guest_jwt;
  expect(join).toMatchObject({ in_lobby: false, role: 'asistente', can_chat: true });

  const history = (id: string) => ask(pass, 'GET', `/messaging/meetings/${id}/messages`);
  expect((await history(meeting.id)).status).toBe(200);
  expect((await history(other.id)).status).toBe(404);
  for (const [method, path] of [
    ['GET', '/contacts'],
    ['GET', '/users/ben'],
    ['POST', '/sync'],
    ['GET', '/scheduled-meetings'],
    ['GET', `/scheduled-meetings/${meeting.id}`],
    ['PATCH', `/scheduled-meetings/${meeting.id}`],
    ['GET', `/scheduled-meetings/${meeting.id}/lobby`],
    ['POST', `/scheduled-meetings/${meeting.id}/end`],
  ] as const) {
    const body = method === 'GET' ? undefined : {};
    expect([path, (await ask(pass, method, path, body)).status]).toEqual([path, 401]);
  }
  const declare = { language: 'it' };
  const declared = await askMeeting(pass, 'POST', `/${other.id}/declare-language`, declare);
  expect(declared.error).toBe('NOT_FOUND');

  // Over the socket, too: nobody outside of the meeting hears of a guest.
  const [zoes, bens] = [await open(pass), await open(ben.token)];
  const heard: string[] = [];
  bens.onAny((event) => heard.push(event));
  zoes.emit('typing', { target_id: ben.id });
  const direct = { id: 'd1', type: 'text', text: 'Psst', sent_at: Date.now() };
  zoes.emit('send_message', { ...direct, receiver_id: ben.id });
  const message = { id: 'm2', type: 'text', conversation_type: 'meeting', text: 'Bonjour' };
  const received = next(bens, 'new_message');
  zoes.emit('send_message', { ...message, meeting_id: meeting.id });
  expect(await received).toMatchObject({ id: 'm2', sender_username: 'Zoe', is_guest: true });
  expect(heard).toEqual(['new_message']);

  const flood = 'x'.repeat(1_000_001);
  expect((await ask(pass, 'PATCH', '/messages/m2', { content: flood })).status).toBe(413);
  const told = next(bens, 'meeting_translation_status');
  await askMeeting(pass, 'POST', `/${meeting.id}/declare-language`, { language: flood });
  expect((await told).language.length).toBeLessThan(100);

  await askMeeting(ana.token, 'POST', `/${meeting.id}/end`, {});
  const poll = `/scheduled-meetings/token?code=${meeting.join_code}`;
  expect((await ask(pass, 'GET', poll)).status).toBe(404);
});

it('takes a personal invitation in place of the passcode', async () => {
  const { meeting, emails_sent } = await plan({
    require_passcode: true,
    invite_emails: ['zoe@example.org'],
  });
  expect(emails_sent).toBe(false);
  const letter = letters.find(({ to }) => to === 'zoe@example.org');
  const link = new URL(letter?.link ?? '');
  expect(link.pathname).toBe(`/j/${meeting.join_code}`);
  expect((await knock(meeting.join_code)).error).toBe('BAD_PASSCODE');
  const invite = { invite_token: link.searchParams.get('t') };
  expect((await knock(meeting.join_code, invite)).data.join.in_lobby).toBe(true);
  const other = (await plan({ require_passcode: true })).meeting;
  expect((await knock(other.join_code, invite)).error).toBe('BAD_PASSCODE');
});

it('serves the page for guests where any browser takes it', async () => {
  const { meeting } = await plan({ lobby_enabled: false });
  const page = await fetch(meeting.join_url);
  const { origin } = new URL(meeting.join_url);
  expect(page.headers.get('Referrer-Policy')).toBe('no-referrer');
  const [, settings = ''] = /content="([^"]*)"/.exec(await page.text()) ?? [];
  expect(JSON.parse(settings.replaceAll('&quot;', '"'))).toMatchObject({ apiOrigin: origin });
  const script = await fetch(`${origin}/assets/guest.js`);
  expect(script.headers.get('Content-Type')).toContain('javascript');
  // What a guest's camera needs to show another background.
  for (const file of ['fondos/beach.jpg', 'models/selfie_segmenter_landscape.tflite']) {
    expect((await fetch(`${origin}/${file}`)).status).toBe(200);
  }
  expect((await fetch(`${origin}/assets/..%2f..%2fpackage.json`)).status).toBe(404);
  for (const link of ['/j/12345', `/j/${meeting.join_code}/x`]) {
    const broken = await fetch(origin + link);
    expect([broken.status, await broken.text()]).toEqual([404, expect.stringContaining(origin)]);
  }

  const guestJoin = `${origin}/api/scheduled-meetings/by-code/${meeting.join_code}/guest-join`;
  const joined = await fetch(guestJoin, { method: 'POST', body: '{"display_name":"Zoe"}' });
  const { join } = ((await joined.json()) as { data: { join: { guest_jwt: string } } }).data;
  expect(join).toMatchObject({ livekit_url: origin.replace('http', 'ws') });
  const socket = io(`${origin}/messaging`, { auth: { token: join.guest_jwt } });
  await next(socket, 'connect');
  socket.disconnect();
});
