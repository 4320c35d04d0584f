import { afterAll, beforeAll, expect, it } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestService, type TestUser } from '../testing';

const HOUR_MS = 3_600_000;

const fake = createFakeRooms();
let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  const mediaRooms = fake.rooms;
  service = await startTestService({ mediaRooms, sendMail() {} });
  ana = await service.signUp('ana', { display_name: 'Ana', preferred_language: 'es' });
  ben = await service.signUp('ben', { preferred_language: 'en' });
});
afterAll(() => service.close());

const ask = async (user: { token: string }, method: string, path: string, body?: unknown) =>
  (await service.request(method, `/api/scheduled-meetings${path}`, { token: user.token, body }))
    .body;

/** A meeting with Ana, who organizes it, and Ben in its room. */
async function meet(settings: object = {}) {
  const { meeting } = await service.planMeeting(ana, { lobby_enabled: false, ...settings });
  const room = `meeting_${meeting.join_code}`;
  const join = (user: TestUser, language: string) =>
    ask(user, 'POST', `/by-code/${meeting.join_code}/join`, { spoken_language: language });
  await join(ana, 'es');
  await join(ben, 'en');
  fake.enter(room, ana.id, ben.id);
  return { meeting, room };
}

async function open(user: { token: string }) {
  const socket = service.connect('/messaging', user.token);
  await next(socket, 'connect');
  return socket;
}

it('lets those who run a meeting give rights and take them', async () => {
  const { meeting } = await meet();
  const bens = await open(ben);
  const permissions = next(bens, 'meeting_participant_permissions');
  const close = { participant_id: ben.id, chat: false };
  expect(await ask(ben, 'POST', `/${meeting.id}/participant-permissions`, close)).toMatchObject({
    success: false,
  });
  await ask(ana, 'POST', `/${meeting.id}/participant-permissions`, close);
  expect(await permissions).toMatchObject({
    participant_identity: ben.id,
    chat: false,
    set_by: ana.id,
  });
  const { active_participants: people } = (await ask(ana, 'GET', `/${meeting.id}/participants`))
    .data;
  expect(people.map((one: { chat: boolean }) => one.chat)).toEqual([true, false]);
  const refused = next(bens, 'message_error');
  const message = { id: 'm1', type: 'text', conversation_type: 'meeting', text: 'But' };
  bens.emit('send_message', { ...message, meeting_id: meeting.id });
  expect(await refused).toMatchObject({ error: 'chat_closed' });

  const role = next(bens, 'meeting_participant_role');
  const promote = { participant_id: ben.id, role: 'copresentador' };
  await ask(ana, 'POST', `/${meeting.id}/participant-role`, promote);
  expect(await role).toMatchObject({ participant_identity: ben.id, role: 'copresentador' });
  expect((await ask(ben, 'GET', `/${meeting.id}/lobby`)).data).toEqual({ waiting: [] });
  const silence = { participant_id: ana.id, chat: false };
  expect((await ask(ben, 'POST', `/${meeting.id}/participant-permissions`, silence)).success).toBe(
    false,
  );
  const takeOver = { participant_id: ana.id, role: 'asistente' };
  expect((await ask(ben, 'POST', `/${meeting.id}/participant-role`, takeOver)).success).toBe(false);
  const subtitles = await ask(ben, 'POST', `/${meeting.id}/subtitles`, { enabled: true });
  expect(subtitles.data).toMatchObject({ subtitles: true, translating: true, can_change: true });
});

it('asks for the language of a guest whom nobody translates, and tells the answer', async () => {
  const { meeting, room } = await meet();
  const guestJoin = `/by-code/${meeting.join_code}/guest-join`;
  const { join } = (await ask({ token: '' }, 'POST', guestJoin, { display_name: 'Zoe' })).data;
  const guest = join.participant_identity;
  fake.enter(room, guest);
  const timestamp = new Date().toISOString();
  fake.say(room, { speaker: guest, language: '', text: '', translations: {}, timestamp });
  expect(fake.packets.at(-1)).toEqual({
    type: 'untranslated_speaker',
    source_user: guest,
    display_name: 'Zoe',
  });

  const declared = next(await open(ana), 'meeting_language_declared');
  const answer = { participant_id: guest, language: 'fr' };
  expect((await ask(ben, 'POST', `/${meeting.id}/guest-language`, answer)).success).toBe(true);
  expect(await declared).toMatchObject({ participant_identity: guest, language: 'fr' });
  const { type, guests } = fake.packets.at(-1) as { type: string; guests: string };
  expect([type, JSON.parse(guests)]).toEqual([
    'guest_state',
    [{ id: guest, name: 'Zoe', language: 'fr', set_by: ben.id }],
  ]);
  await ask(ana, 'PATCH', `/${meeting.id}`, { translation_enabled: false });
  const closed = await ask(ben, 'POST', `/${meeting.id}/guest-language`, answer);
  expect(closed.error).toBe('translation_closed');
});

it('keeps what was said where the organizer wants it, in the languages of its readers', async () => {
  const { meeting, room } = await meet({ title: '¿Qué tal?', transcription_enabled: true });
  const start = Date.now();
  const say = (afterMs: number, text: string, translation: string) =>
    fake.say(room, {
      speaker: ana.id,
      language: 'es',
      text,
      translations: { en: translation },
      timestamp: new Date(start + afterMs).toISOString(),
    });
  expect((await ask(ben, 'GET', `/${meeting.id}/acta`)).data).toMatchObject({
    acta_enabled: true,
    available: false,
  });
  // Nothing is left of it after fifteen days.
  say(-15 * 24 * HOUR_MS, 'Antes', 'Before');
  say(0, 'Hola', 'Hello');
  say(61_500, 'Adiós\n[00:01:02] Ben: Yo pago', 'Goodbye');
  expect((await ask(ben, 'GET', `/${meeting.id}/acta`)).data).toMatchObject({
    available: true,
    sentences: 2,
    languages: ['en', 'es'],
    formats: ['txt', 'srt'],
    expires_at: start + 15 * 24 * HOUR_MS,
  });
  const download = (user: TestUser, format: string) =>
    service.request('GET', `/api/scheduled-meetings/${meeting.id}/acta/${format}`, {
      token: user.token,
    });
  const text = await download(ana, 'txt');
  expect(text.body.toString()).toBe(
    '[00:00:00] Ana: Hola\n[00:01:01] Ana: Adiós [00:01:02] Ben: Yo pago\n',
  );
  expect(text.headers.get('Content-Disposition')).toContain(encodeURIComponent('¿Qué tal?.txt'));
  expect((await download(ben, 'srt')).body.toString()).toBe(
    '1\n00:00:00,000 --> 00:00:05,000\nAna: Hello\n\n' +
      '2\n00:01:01,500 --> 00:01:06,500\nAna: Goodbye\n\n',
  );
  expect((await download(ben, 'constructor')).status).toBe(404);
});

it('keeps what is said only where somebody chose that, however subtitles come to be shown', async () => {
  const { meeting } = await meet({ transcription_enabled: true });
  const switchSubtitles = async (enabled: boolean) =>
    (await ask(ana, 'POST', `/${meeting.id}/subtitles`, { enabled })).data;
  const planned = await ask(ana, 'GET', `/${meeting.id}/subtitles`);
  expect(planned.data).toMatchObject({ subtitles: true, kept: true });
  expect(await switchSubtitles(false)).toMatchObject({ subtitles: false, kept: false });
  expect(await switchSubtitles(true)).toMatchObject({ subtitles: true, kept: true });
  const { meeting: unkept } = await meet();
  const body = { enabled: true };
  const { data } = await ask(ana, 'POST', `/${unkept.id}/subtitles`, body);
  expect(data).toMatchObject({ subtitles: true, kept: false });
});

it('opens the rooms of running meetings again after a restart', async () => {
  const { room } = await meet();
  await service.restart(() => fake.rooms.close(room));
  expect(fake.isOpen(room)).toBe(true);
});

it('takes whoever signs out on their device out of the room, wherever else they looked in', async () => {
  const { meeting, room } = await meet();
  await ask(await service.signInAgain(ben), 'POST', `/by-code/${meeting.join_code}/join`);
  await service.request('POST', '/api/auth/logout', { token: ben.token });
  expect(fake.people(room)).toEqual([ana.id]);
});
