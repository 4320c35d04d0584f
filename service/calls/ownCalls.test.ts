import { afterAll, beforeAll, expect, it } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { startTestService, type TestService, type TestUser } from '../testing';

const fake = createFakeRooms();
let service: TestService;
let ana: TestUser;
beforeAll(async () => {
  service = await startTestService({ mediaRooms: fake.rooms });
  ana = await service.signUp('ana');
});
afterAll(() => service.close());

const ask = (method: string, path: string, body?: unknown) =>
  service.request(method, `/api${path}`, { token: ana.token, body });

it('gives two people at one computer a room with a pass for each', async () => {
  const languages = { participant1_language: 'es', participant2_language: 'ko' };
  const { body } = await ask('POST', '/calls/local-translation', languages);
  const { id, room_name: room } = body.session;
  expect(body.participant1.token).toMatch(/:es$/);
  expect(body.participant2.token).toMatch(/:ko$/);
  await ask('POST', '/calls/local-translation/end', { session_id: id });
  expect(fake.isOpen(room)).toBe(false);
  const { calls } = (await ask('GET', '/calls/history')).body;
  expect(calls).toMatchObject([
    { id, type: 'local_translation', status: 'ended', with: { name: 'Español · 한국어' } },
  ]);
});

it('lets a person talk with the assistant for a while', async () => {
  expect((await ask('POST', '/ai-calls', { language: 'xx' })).body.error).toBe('BAD_LANGUAGE');
  const { call } = (await ask('POST', '/ai-calls', { language: 'es' })).body;
  expect(Date.parse(call.ends_at)).toBeGreaterThan(Date.now());
  expect(fake.isOpen(call.room)).toBe(true);
  await ask('POST', `/ai-calls/${call.room}/end`);
  expect(fake.isOpen(call.room)).toBe(false);
});
