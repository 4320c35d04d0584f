/*
 * Tries calls with pictures, first between two people and then in a group, in the windows of
 * callers who share one service. The numbers given to sees and hears are what a window must show
 * and play: a count of pictures, and the volumes of the voices, with no number for silence. The
 * callers are started once for the file, so what one test leaves in the service, such as the list
 * of calls, is there for the next. Calls still open are ended after each test.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, it, vi } from 'vitest';
import { areFree } from './areFree';
import { type Caller, startCaller } from './caller';
import { startTwoCallers, type TwoCallers } from './twoCallers';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

let callers: TwoCallers;
let ana: Caller;
let ben: Caller;

beforeAll(async () => {
  // On a crowded computer a window takes its time to join.
  callers = await startTwoCallers({ absenceLimitMs: 60_000 });
  ({ ana, ben } = callers);
});

afterEach(() => callers.service.endCalls());

// Stays undefined when the start has failed, and the cleanup must not add a second error to that
// one.
afterAll(() => callers?.quit());

describe('a video call', () => {
  it('shows two people to each other and carries their voices, each in its language', async () => {
    const { call } = ana.texts;
    await ana.openSetup('ben', ana.texts.chat.videoCall);
    await ana.press(ana.main, call.videoCallTo.replace('{{name}}', 'ben'));
    const anasWindow = await ana.callWindow();
    await anasWindow.getByText(ana.texts.videoCall.calling).waitFor();
    await ben.press(ben.main, ben.texts.incomingCall.accept);
    const bensWindow = await ben.callWindow();
    // Two pictures in each window: the own one and that of the other. Once ben turns his off
    // below, ana is left with 1.
    await Promise.all([ana.sees(anasWindow, 2), ben.sees(bensWindow, 2)]);
    await Promise.all([ana.hears(anasWindow, 10, 100), ben.hears(bensWindow, 10, 100)]);
    await anasWindow.getByText('fr → es', { exact: true }).waitFor();

    await ben.press(bensWindow, ben.texts.call.videoOff);
    await ana.sees(anasWindow, 1);
    await ana.press(anasWindow, call.silenceIncoming);
    await ana.hears(anasWindow);

    // Listened for before the press, since a window that closes at once would otherwise be missed
    // and the wait would never end.
    const closed = [anasWindow, bensWindow].map((window) => window.waitForEvent('close'));
    await ana.press(anasWindow, call.endCall);
    await Promise.all(closed);
  });

  // Needs the call of the test before, which ben took: it is the first in his list, and calling
  // back means calling ana.
  it('is proposed again by the list of calls', async () => {
    const { tabs, call, callHistory } = ben.texts;
    await ben.main.getByRole('link', { name: tabs.calls }).click();
    await ben.main.getByRole('button', { name: callHistory.translated }).first().click();
    const callBack = call.videoCallTo.replace('{{name}}', 'ana');
    await ben.main.getByRole('dialog', { name: callBack }).waitFor();
  });
});

describe('the call of a group', () => {
  const GROUP = 'Viaje';
  let eva: Caller;

  // Eva joins only this block. The group is made with the token of ana, so the members named are
  // just ben and eva.
  beforeAll(async () => {
    const { service, users } = callers;
    const third = await service.signUp('eva', { preferred_language: 'de' });
    const body = { name: GROUP, member_ids: [users[1].id, third.id] };
    await service.request('POST', '/api/groups', { token: users[0].token, body });
    eva = await startCaller(service.origin, third, 'de');
  });
  afterAll(() => eva?.quit());

  const whenClosed = (...windows: Page[]) =>
    Promise.all(windows.map((window) => window.waitForEvent('close')));

  it('lets them see and hear each other, until the one who called goes', async () => {
    const { groups, call } = ana.texts;
    await ana.openSetup(GROUP, groups.call.groupCall);
    await ana.main.getByRole('switch').click();
    await ana.press(ana.main, groups.call.startCall);
    await ben.press(ben.main, ben.texts.groups.incomingCall.join);
    await eva.press(eva.main, eva.texts.groups.incomingCall.join);
    const [anas, bens, evas] = await Promise.all([
      ana.callWindow(),
      ben.callWindow(),
      eva.callWindow(),
    ]);
    // Ana hears two people, each as an original at 10 and a translation at 100, which makes four
    // voices.
    await Promise.all([ana.sees(anas, 3), ben.sees(bens, 3)]);
    // Only she was asked whether it is translated.
    await Promise.all([ana.hears(anas, 10, 10, 100, 100), ben.hears(bens, 10, 10, 100, 100)]);
    await anas.getByRole('article').filter({ hasText: 'eva' }).first().waitFor();

    await ana.press(anas, call.videoOff);
    await ana.press(anas, call.mute);
    // Three pictures less that of ana are 2, and of the four voices only the two of eva remain.
    await ben.sees(bens, 2);
    await ben.hears(bens, 10, 100);

    const hasLeft = whenClosed(evas);
    await eva.press(evas, eva.texts.call.endCall);
    await hasLeft;
    // Of three pictures, that of eva has gone with her and ana's own is still off, so only ben's
    // is left.
    await ana.sees(anas, 1);

    // Begun before ana ends the call, but fulfilled only after ben has closed his window himself.
    const isOver = whenClosed(anas, bens);
    await ana.press(anas, call.endCall);
    // He has not pressed, and may want to keep what was said.
    await bens.getByText(ben.texts.call.callEnded).waitFor();
    await bens.getByRole('button', { name: ben.texts.call.translationPanel.download }).waitFor();
    await ben.press(bens, ben.texts.common.close);
    await isOver;
    await areFree(callers.service, ...callers.users);
  });
});
