/*
 * Follows audio calls from the setup in the main window to the closing of the call windows, and
 * measures what each side hears on the way. A translated voice arrives twice, as a quiet original
 * and a loud translation, and the numbers given to hears are those volumes. The tests share two
 * callers and run in order, so each ends its call and waits for the windows to close before the
 * next begins.
 */
import { afterAll, beforeAll, it, vi } from 'vitest';
import type { Caller } from './caller';
import { startTwoCallers, type TwoCallers } from './twoCallers';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const CHLOE = 'Chloé Martin';

let callers: TwoCallers;
let ana: Caller;
let ben: Caller;

beforeAll(async () => {
  callers = await startTwoCallers();
  ({ ana, ben } = callers);
});

afterAll(() => callers?.quit());

/** From the press on the telephone until both are in the call. */
async function talk(theirLanguage?: string) {
  await ana.openSetup('ben');
  const setup = ana.main.getByRole('dialog');
  // Without a choice the language of the other person stays as the setup proposes it.
  if (theirLanguage) {
    const { theirLanguage: label } = ana.texts.main.callLanguage;
    await setup.getByRole('button', { name: label }).click();
    await ana.press(ana.main, theirLanguage);
  }
  await ana.press(ana.main, ana.texts.call.callTo.replace('{{name}}', 'ben'));
  const anasWindow = await ana.callWindow();
  // Seen before ben accepts, since the ringing is gone from the window once he has.
  await anasWindow.getByText(ana.texts.call.ringing).waitFor();
  await ben.press(ben.main, ben.texts.incomingCall.accept);
  return [anasWindow, await ben.callWindow()] as const;
}

it('carries the voices of two people, each in the language of the other', async () => {
  const { call } = ana.texts;
  const [anasWindow, bensWindow] = await talk();
  await Promise.all([ana.hears(anasWindow, 10, 100), ben.hears(bensWindow, 10, 100)]);
  await anasWindow.getByText('fr → es').waitFor();
  await bensWindow.getByText('es → fr').waitFor();

  await ana.press(anasWindow, call.volumeOriginalUp);
  await ana.press(anasWindow, call.volumeTranslationDown);
  // One press moves a volume by 5: the original from 10 to 15, the translation from 100 to 95.
  await ana.hears(anasWindow, 15, 95);
  await ana.press(anasWindow, call.silenceIncoming);
  await ana.hears(anasWindow);
  await ana.press(anasWindow, call.restoreIncoming);
  // Silence must not forget the chosen volumes: 15 and 95 come back, not the 10 and 100 of the
  // beginning.
  await ana.hears(anasWindow, 15, 95);

  await ana.press(anasWindow, call.mute);
  // Muting acts on the other side: ben hears neither the original nor its translation.
  await ben.hears(bensWindow);
  await ana.press(anasWindow, call.unmute);
  await ben.hears(bensWindow, 10, 100);

  const closed = [anasWindow, bensWindow].map((window) => window.waitForEvent('close'));
  await ana.press(anasWindow, call.endCall);
  await Promise.all(closed);
});

it('carries them as they are between people who speak the same', async () => {
  // Ana speaks Spanish and now says the same of ben, so nothing is translated and one voice
  // arrives at 100 instead of two.
  const [anasWindow, bensWindow] = await talk('Español');
  await Promise.all([ana.hears(anasWindow, 100), ben.hears(bensWindow, 100)]);
  const closed = [anasWindow, bensWindow].map((window) => window.waitForEvent('close'));
  await ben.press(bensWindow, ben.texts.call.endCall);
  await Promise.all(closed);
});

it('lets somebody who is alone here talk to one of the sample people', async () => {
  await ana.openSetup(CHLOE);
  await ana.press(ana.main, ana.texts.call.callTo.replace('{{name}}', CHLOE));
  const window = await ana.callWindow();
  await window.getByText('fr → es').waitFor();
  await ana.hears(window, 10, 100);
  const closed = window.waitForEvent('close');
  await ana.press(window, ana.texts.call.endCall);
  await closed;
  // The call leaves ana in the conversation from which she called.
  await ana.main.getByRole('log').waitFor();
});
