import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { areFree, endCalls } from './areFree';
import { type Caller, PATIENCE } from './caller';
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

afterEach(() => endCalls(callers.service, callers.users));

afterAll(() => callers?.quit());

const call = (key: 'callTo' | 'videoCallTo') => ana.texts.call[key].replace('{{name}}', 'ben');
const ringsAtBen = () => ben.main.getByRole('button', { name: ben.texts.incomingCall.accept });

it('does not ring on for a video call whose window is closed while it is placed', async () => {
  await ana.openSetup('ben', ana.texts.chat.videoCall);
  await ana.press(ana.main, call('videoCallTo'));
  const window = await ana.callWindow();
  await window.getByText(ana.texts.videoCall.calling).waitFor();
  await ana.closeCallWindow();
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
    await ana.press(window, ana.texts.call.endCall);
  }
  await ana.hasNoCallWindow();
  await ben.hasNoCallWindow();
});
