import { expect, it } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestUser } from '../testing';

it('ends a meeting without translation when its time is up, after a warning', async () => {
  const fake = createFakeRooms();
  const service = await startTestService({ mediaRooms: fake.rooms, untranslatedLimitMs: 1500 });
  const ana = await service.signUp('ana');
  const ben = await service.signUp('ben');
  const ask = async (user: TestUser, path: string, body?: object) =>
    (await service.request('POST', `/api/scheduled-meetings${path}`, { token: user.token, body }))
      .body;
  const bens = service.connect('/messaging', ben.token);
  await next(bens, 'connect');
  const heard: [event: string, reason: unknown][] = [];
  for (const event of ['meeting_time_limit_warning', 'meeting_ended']) {
    bens.on(event, ({ limit_seconds, reason = limit_seconds }) => heard.push([event, reason]));
  }

  const times = { starts_at: Date.now(), ends_at: Date.now() + 3_600_000 };
  const untranslated = { title: 'Plan', lobby_enabled: false, translation_enabled: false };
  const { meeting } = (await ask(ana, '', { ...untranslated, ...times })).data;
  for (const user of [ana, ben]) await ask(user, `/by-code/${meeting.join_code}/join`);
  const room = `meeting_${meeting.join_code}`;
  fake.enter(room, ana.id, ben.id);
  await expect
    .poll(() => heard, { timeout: 20_000 })
    .toEqual([
      ['meeting_time_limit_warning', 1.5],
      ['meeting_ended', 'time_limit'],
    ]);
  expect(fake.isOpen(room)).toBe(false);
  expect((await ask(ben, `/by-code/${meeting.join_code}/join`)).error).toBe('NOT_FOUND');
  await service.close();
});
