/*
 * Checks which conversation has the microphone when several compete for it: a talk at one
 * computer, a meeting, a voice note, a recording and calls. It also covers calls given up or
 * replaced while they still ring, where no window, ringing or occupied place may be left. Most
 * steps go through two helpers, one in which ben calls and ana accepts, and one in which ana hangs
 * up. The callers and their group last for the whole file, and remaining calls are ended after
 * each test.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { openMeetings } from '../meetings/entering';
import { areFree } from './areFree';
import { type Caller, PATIENCE } from './caller';
import { openInPerson, talkInPerson } from './inPerson';
import { startTwoCallers, type TwoCallers } from './twoCallers';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const GROUP = 'Solas';

let callers: TwoCallers;
let ana: Caller;
let ben: Caller;

beforeAll(async () => {
  callers = await startTwoCallers({ absenceLimitMs: 60_000 });
  ({ ana, ben } = callers);
  const { service, users } = callers;
  const body = { name: GROUP, member_ids: [users[1].id] };
  await service.request('POST', '/api/groups', { token: users[0].token, body });
});

afterEach(() => callers.service.endCalls());

afterAll(() => callers?.quit());

async function benCalls({ isVideo = false } = {}): Promise<void> {
  const { chat, call } = ben.texts;
  await ben.openSetup('ana', isVideo ? chat.videoCall : chat.call);
  await ben.press(ben.main, (isVideo ? call.videoCallTo : call.callTo).replace('{{name}}', 'ana'));
  await ana.press(ana.main, ana.texts.incomingCall.accept);
  // Returns only once ana hears ben, so whatever follows happens in a running call and not while
  // it is still being connected.
  await ana.hears(await ana.callWindow(), 10, 100);
}

async function hangUp(): Promise<void> {
  const window = await ana.callWindow();
  // Listened for before the press. Afterwards ben must have no call window either, or the next
  // call could pick up the old one.
  const closed = window.waitForEvent('close');
  await ana.press(window, ana.texts.call.endCall);
  await closed;
  await ben.hasNoCallWindow();
}

it('lets nobody across the table hear a call, and a call end no talk there', async () => {
  const { localTranslation, phoneNumbers } = ana.texts;
  const screen = await openInPerson(ana);
  await talkInPerson(ana, screen);
  // The talk at the table forbids ana to call, but further down she can still accept a call from
  // ben.
  await ana.openSetup('ben');
  await ana.press(ana.main, ana.texts.call.callTo.replace('{{name}}', 'ben'));
  await ana.main.getByText(phoneNumbers.errors.call_in_progress).waitFor();
  // Nor are their words sent to somebody else.
  await ana.press(ana.main, ana.texts.voiceRecorder.record);
  await ana.main.getByText(ana.texts.actas.record.micBusyCall).waitFor();
  // This button exists only for a participant who is muted, so counting it counts the muted: 0
  // before the call and 2 during it.
  const isMuted = screen.getByRole('button', { name: localTranslation.unmuteParticipant });
  expect(await isMuted.count()).toBe(0);

  await benCalls();
  await expect.poll(() => isMuted.count(), PATIENCE).toBe(2);
  // Both headsets must be silent during the call.
  for (const window of ana.hiddenWindows()) await ana.hears(window);
  await hangUp();
  // Closes the screen as a person would, with its own handlers for leaving, and the service must
  // then count ana as free.
  await screen.close({ runBeforeUnload: true });
  await areFree(callers.service, callers.users[0]);
});

it('is silent in a meeting during a call, and during a voice note only', async () => {
  const { meetings, voiceRecorder, common, actas } = ana.texts;
  await openMeetings(ana);
  await ana.press(ana.main, meetings.actions.meetNow);
  const meeting = await ana.window('meetingWindow');
  const microphone = meeting.getByRole('button', { name: meetings.prejoin.microphone });
  // The attribute is text, so it is compared with 'true' and 'false' and not with booleans.
  const isOn = () => microphone.getAttribute('aria-pressed');
  await expect.poll(isOn, PATIENCE).toBe('true');

  const conversations = ana.main.getByRole('list', { name: ana.texts.tabs.messages });
  await conversations.getByRole('button', { name: 'ben' }).first().click();
  await ana.press(ana.main, voiceRecorder.record);
  await expect.poll(isOn, PATIENCE).toBe('false');
  await ana.press(ana.main, common.cancel);
  // A voice note only borrows the microphone: cancelled, it gives it back to the meeting.
  await expect.poll(isOn, PATIENCE).toBe('true');

  await benCalls();
  await expect.poll(isOn, PATIENCE).toBe('false');
  await ana.press(ana.main, voiceRecorder.record);
  await ana.main.getByText(actas.record.micBusyCall).waitFor();
  await hangUp();
  // Unlike after the voice note, the meeting stays silent after a call until the person turns the
  // microphone on.
  expect(await isOn()).toBe('false');
});

it('records no call, and goes on with the recording after it', async () => {
  const { record } = ana.texts.actas;
  const { main, texts, press } = ana;
  await main.getByRole('link', { name: texts.tabs.actas, exact: true }).click();
  await press(main, record.start);
  // Serves twice: shown at the start, replaced by the notice of the pause during the call, and
  // shown again after it without a press.
  const isRecorded = main.getByRole('status').getByText(record.recording, { exact: true });
  await isRecorded.waitFor();
  await benCalls({ isVideo: true });
  await main.getByText(record.pausedByCall).waitFor();
  await hangUp();
  await isRecorded.waitFor();
  await press(main, record.stop);
});

/**
 * Functions, because ana and ben have no value yet when the file is loaded.
 */
const call = (key: 'callTo' | 'videoCallTo') => ana.texts.call[key].replace('{{name}}', 'ben');
const ringsAtBen = () => ben.main.getByRole('button', { name: ben.texts.incomingCall.accept });

it('does not ring on for a video call whose window is closed while it is placed', async () => {
  await ana.openSetup('ben', ana.texts.chat.videoCall);
  await ana.press(ana.main, call('videoCallTo'));
  const window = await ana.callWindow();
  await window.getByText(ana.texts.videoCall.calling).waitFor();
  await ana.closeCallWindow();
  // The ringing at ben has to stop by itself, as he neither accepts nor declines.
  await expect.poll(() => ringsAtBen().count(), PATIENCE).toBe(0);
  await areFree(callers.service, ...callers.users);
});

it('takes nobody into the call of a group who has closed the window meanwhile', async () => {
  const { groups } = ana.texts;
  await ana.openSetup(GROUP, groups.call.groupCall);
  await ana.press(ana.main, groups.call.startCall);
  await ana.main.getByText(groups.call.waiting).waitFor();
  // The page lives on in the tray.
  await ana.main.evaluate(() => window.close());
  // Closing only hides the main window, so its page can still be asked whether the waiting has
  // ended.
  await ana.main.getByText(groups.call.waiting).waitFor({ state: 'hidden' });
  await areFree(callers.service, callers.users[0]);
  await ana.hasNoCallWindow();
});

it('calls again at once, while the end of the last call can still be read', async () => {
  for (const _time of ['first', 'second']) {
    await ana.openSetup('ben');
    await ana.press(ana.main, call('callTo'));
    await ringsAtBen().click();
    const window = await ana.callWindow();
    await ana.hears(window, 10, 100);
    // The closing of the window is deliberately not awaited: the second round must be able to
    // begin while the first window is still there.
    await ana.press(window, ana.texts.call.endCall);
  }
  await ana.hasNoCallWindow();
  await ben.hasNoCallWindow();
});

it.each([
  ['call', 'callTo'],
  ['videoCall', 'videoCallTo'],
] as const)('answers somebody in place of the own %s that still rings', async (kind, confirm) => {
  const { service, users } = callers;
  await ana.openSetup('ben', ana.texts.chat[kind]);
  await ana.press(ana.main, call(confirm));
  await ringsAtBen().waitFor();
  // A promise kept for later, made while the window of the own call is the current one. After the
  // accept, callWindow would be asked for the new one.
  const isHungUp = (await ana.callWindow()).waitForEvent('close');
  // The name contains the kind, as both rows sign up with the same service: eva_call and
  // eva_videoCall.
  const eva = await service.signUp(`eva_${kind}`);
  const theirs = { token: eva.token, body: { callee_id: users[0].id } };
  const { call_session } = (await service.request('POST', '/api/calls/initiate', theirs)).body;
  await ana.press(ana.main, ana.texts.incomingCall.accept);
  await isHungUp;
  const window = await ana.callWindow();
  await window.getByText(eva.username).first().waitFor();
  // Accepting eva must also withdraw the own call, so the button to accept vanishes at ben.
  await ringsAtBen().waitFor({ state: 'detached' });
  const path = `/api/calls/status/${call_session.id}`;
  // Asked with the token of eva, to show that it is her call that runs and not merely that a
  // window is open.
  expect((await service.request('GET', path, { token: eva.token })).body.call.status).toBe(
    'active',
  );
});
