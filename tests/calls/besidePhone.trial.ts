import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../../service/testing';
import { openLine } from '../faults/line';
import { type Caller, startCaller } from './caller';

let service: TestService;
let line: Awaited<ReturnType<typeof openLine>>;
/** Calls with her computer and with her phone. */
let ana: Caller;
let phone: TestUser;
let ben: TestUser;
/** Which calls the computer has asked the service to end. */
const hungUp: string[] = [];

beforeAll(async () => {
  service = await startTestService({ absenceLimitMs: 60_000 });
  const user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  ben = await service.signUp('ben', { preferred_language: 'fr' });
  phone = await service.signInAgain(user);
  const messages = service.connect('/messaging', ben.token);
  const sent = next(messages, 'message_sent');
  messages.emit('send_message', textMessage({ receiver_id: user.id }, 'On se parle ?'));
  await Promise.all([sent, next(service.connect('/', phone.token), 'connect')]);
  line = await openLine(service.origin);
  ana = await startCaller(line.origin, user, 'es');
  ana.main.context().on('request', (request) => {
    if (request.url().endsWith('/calls/end')) hungUp.push(request.postDataJSON().call_session_id);
  });
});
afterEach(async () => {
  line.set('open');
  service.endCalls();
  await ana.hasNoCallWindow();
});
afterAll(async () => {
  await ana?.quit();
  await service?.close();
  line?.close();
});

async function ask(from: TestUser, path: string, body: object) {
  const answer = await service.request('POST', `/api/calls/${path}`, { token: from.token, body });
  expect(answer.status).toBe(200);
  return answer.body;
}
const call = async (from: TestUser, to: TestUser): Promise<string> =>
  (await ask(from, 'initiate', { callee_id: to.id })).call_session.id;

async function answer(from: TestUser, callId: string): Promise<void> {
  const { room_name: room } = await ask(from, 'accept', { call_session_id: callId });
  for (const { id, username } of [phone, ben]) {
    service.joinSpeaker(room, { identity: id, name: username, language: 'es' });
  }
}

/** Longer than the computer looks for what it may have left behind. */
async function goesOn(callId: string): Promise<void> {
  for (let seconds = 0; seconds < 15; seconds += 1) {
    const path = `/api/calls/status/${callId}`;
    const { body } = await service.request('GET', path, { token: ben.token });
    expect(body.call.status, `after ${seconds} s`).toBe('active');
    await ana.main.waitForTimeout(1000);
  }
}

async function press(kind: 'call' | 'videoCall'): Promise<void> {
  const confirm = { call: 'callTo', videoCall: 'videoCallTo' } as const;
  await ana.openSetup('ben', ana.texts.chat[kind]);
  await ana.press(ana.main, ana.texts.call[confirm[kind]].replace('{{name}}', 'ben'));
}

async function callWithoutNetwork(kind: 'call' | 'videoCall'): Promise<string> {
  line.set('cut');
  await press(kind);
  const page = kind === 'call' ? ana.main : await ana.callWindow();
  await page.getByText(ana.texts.call.errors.couldNotStart).first().waitFor();
  await ana.hasNoCallWindow();
  // By then she has found him in her phone.
  await ana.main.waitForTimeout(5000);
  const callId = await call(phone, ben);
  line.set('open');
  return callId;
}

it.each<[string, () => Promise<string>]>([
  [
    'has hung up a video call',
    async () => {
      await press('videoCall');
      const window = await ana.callWindow();
      await window.getByText(ana.texts.videoCall.calling).waitFor();
      await ana.press(window, ana.texts.call.endCall);
      await ana.hasNoCallWindow();
      return call(phone, ben);
    },
  ],
  [
    'was refused a second one',
    async () => {
      const callId = await call(phone, ben);
      await press('videoCall');
      const { call_in_progress } = ana.texts.phoneNumbers.errors;
      await (await ana.callWindow()).getByText(call_in_progress).waitFor();
      return callId;
    },
  ],
  [
    'has given up one on a dead line',
    async () => {
      line.set('deaf');
      await press('call');
      await ana.main.waitForTimeout(3000);
      await ana.press(ana.main, ana.texts.common.cancel);
      await ana.main.waitForTimeout(7000);
      const callId = await call(phone, ben);
      // By then the request has failed, 15 s after the press.
      await ana.main.waitForTimeout(7000);
      line.set('open');
      return callId;
    },
  ],
  ['has called without a network', () => callWithoutNetwork('call')],
  ['has made a video call without a network', () => callWithoutNetwork('videoCall')],
])('goes on at the phone when the computer %s', async (_what, callWithPhone) => {
  const callId = await callWithPhone();
  await answer(ben, callId);
  await goesOn(callId);
  // Another service may do what any device of the person says.
  expect(hungUp).not.toContain(callId);
});

it('goes on at the phone when the computer could not get it accepted', async () => {
  const callId = await call(ben, phone);
  await ana.main.getByRole('button', { name: ana.texts.incomingCall.accept }).waitFor();
  line.set('cut');
  await ana.press(ana.main, ana.texts.incomingCall.accept);
  await answer(phone, callId);
  await ana.press(ana.main, ana.texts.incomingCall.decline);
  line.set('open');
  await goesOn(callId);
});
