import { afterAll, beforeAll, describe, it, vi } from 'vitest';
import type { Caller } from './caller';
import { startTwoCallers, type TwoCallers } from './twoCallers';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

let callers: TwoCallers;
let ana: Caller;
let ben: Caller;

beforeAll(async () => {
  callers = await startTwoCallers();
  ({ ana, ben } = callers);
});

afterAll(() => callers?.quit());

describe('a video call', () => {
  it('shows two people to each other and carries their voices, each in its language', async () => {
    const { call } = ana.texts;
    await ana.openSetup('ben', 'videoCall');
    await ana.press(ana.main, call.videoCallTo.replace('{{name}}', 'ben'));
    const anasWindow = await ana.callWindow();
    await anasWindow.getByText(ana.texts.videoCall.calling).waitFor();
    await ben.press(ben.main, ben.texts.incomingCall.accept);
    const bensWindow = await ben.callWindow();
    await Promise.all([ana.sees(anasWindow, 2), ben.sees(bensWindow, 2)]);
    await Promise.all([ana.hears(anasWindow, 10, 100), ben.hears(bensWindow, 10, 100)]);
    await anasWindow.getByText('fr → es', { exact: true }).waitFor();

    await ben.press(bensWindow, ben.texts.call.videoOff);
    await ana.sees(anasWindow, 1);
    await ana.press(anasWindow, call.silenceIncoming);
    await ana.hears(anasWindow);

    const closed = [anasWindow, bensWindow].map((window) => window.waitForEvent('close'));
    await ana.press(anasWindow, call.endCall);
    await Promise.all(closed);
  });

  it('is proposed again by the list of calls', async () => {
    const { tabs, call, callHistory } = ben.texts;
    await ben.main.getByRole('link', { name: tabs.calls }).click();
    await ben.main.getByRole('button', { name: callHistory.translated }).first().click();
    const callBack = call.videoCallTo.replace('{{name}}', 'ana');
    await ben.main.getByRole('dialog', { name: callBack }).waitFor();
  });
});
