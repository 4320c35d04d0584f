import { afterAll, beforeAll, it, vi } from 'vitest';
import { next } from '../../service/testing';
import type { Caller } from '../calls/caller';
import { startTwoCallers, type TwoCallers } from '../calls/twoCallers';
import { enter, joinByCode, openMeeting, openMeetings } from './entering';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const DOOR = 'Reunión con puerta';

let callers: TwoCallers;
let ana: Caller;
let ben: Caller;
/** Of Ana's meeting where guests wait. */
let code: string;

beforeAll(async () => {
  callers = await startTwoCallers();
  ({ ana, ben } = callers);
  const settings = { title: DOOR, lobby_enabled: true };
  const { meeting } = await callers.service.planMeeting(callers.users[0], settings);
  code = meeting.join_code;
});

afterAll(() => callers?.quit());

it('brings two people together by a link, from the first press to the end for everybody', async () => {
  const { call, meetings } = ana.texts;
  await openMeetings(ana);
  await ana.press(ana.main, meetings.actions.meetNow);
  const begun = await ana.window('meetingWindow');
  const firstEnd = begun.waitForEvent('close');
  await ana.press(begun, call.hangUp).catch(() => {});
  await firstEnd;
  // The main window has gone to its page.
  const link = await ana.main.getByText(/\/j\/\d{9}$/).textContent();

  const bensRoom = await joinByCode(ben, link ?? '');
  await ana.press(ana.main, meetings.actions.join);
  const anasRoom = await enter(ana);
  await Promise.all([ana.hears(anasRoom, 10, 100), ben.hears(bensRoom, 10, 100)]);

  const bensEnd = bensRoom.waitForEvent('close');
  // The window can be gone before the press is over.
  await ben.press(bensRoom, ben.texts.call.hangUp).catch(() => {});
  await bensEnd;
  await anasRoom.getByText(`${meetings.details.participants}: 1`).waitFor();

  const anasEnd = anasRoom.waitForEvent('close');
  await openMeeting(ana, meetings.actions.meetNowTitle);
  await ana.press(ana.main, meetings.actions.cancel);
  const question = ana.main.getByRole('dialog');
  await question.getByRole('button', { name: meetings.actions.cancel }).click();
  await anasEnd;
});

it('lets who leads a meeting decide who comes in, and think again', async () => {
  const { service } = callers;
  const { lobby, actions, share } = ana.texts.meetings;
  await openMeeting(ana, DOOR);
  await ana.main.getByText(share.title).waitFor();
  await ana.press(ana.main, actions.join);
  const room = await enter(ana);

  const eva = { display_name: 'Eva', spoken_language: 'de', listen_language: 'de' };
  const door = `/api/scheduled-meetings/by-code/${code}/guest-join`;
  const joined = await service.request('POST', door, { body: eva });
  const socket = service.connect('/messaging', joined.body.data.join.guest_jwt);
  const admitted = next(socket, 'meeting_guest_admitted');
  await ana.press(room, lobby.deny);
  await room.getByText(/Has rechazado a .*Eva/).waitFor();
  await ana.press(room, lobby.undo);
  await ana.press(room, lobby.admit);
  await admitted;
  await room.getByText('Eva').waitFor({ state: 'detached' });
});
