import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { type Caller, startCaller } from '../calls/caller';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const PATIENCE = { timeout: 20_000 };

let service: TestService;
let user: TestUser;
let ana: Caller;

beforeAll(async () => {
  service = await startTestService();
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  ana = await startCaller(service.origin, user, 'es');
});

afterAll(async () => {
  await ana?.quit();
  await service?.close();
});

const ask = async (method: string, path: string, body?: unknown) =>
  (await service.request(method, `/api${path}`, { token: user.token, body })).body;

async function dial(number: string): Promise<void> {
  const { call } = ana.texts.phoneNumbers;
  await ana.main.getByRole('textbox', { name: call.to }).fill(number);
  await ana.main.getByRole('button', { name: call.call, exact: true }).dblclick();
}

it('calls a telephone in two languages once the own number is verified', async () => {
  const { main, texts, press } = ana;
  const { call, setup, verify } = texts.phoneNumbers;
  await main.getByRole('link', { name: texts.tabs.phoneNumbers }).click();
  await press(main, setup.step.phone_code.action);
  await main.getByRole('textbox', { name: verify.myPhone }).fill('600 111 222');
  await press(main, verify.sendCode);
  await main.getByRole('textbox', { name: verify.code }).fill('123456');
  await press(main, verify.confirm);
  await main.getByText(verify.offerDone).waitFor();

  await dial('+33639980001');
  await main.getByText(call.talking).waitFor();
  await ana.hears(main, 10, 100);
  const said = main.getByText('Bonjour, comment vas-tu ?', { exact: true });
  await said.first().waitFor();
  await press(main, call.hangUp);
  await main.getByRole('textbox', { name: call.to }).waitFor();
  await ana.hears(main);
  const { calls } = await ask('GET', '/calls/history');
  expect(calls).toMatchObject([{ status: 'ended', with: { name: '+33639980001' } }]);
});

it('can be hung up while somebody else rings', async () => {
  const { main, texts, press } = ana;
  const { call } = texts.phoneNumbers;
  const ben = await service.signUp('ben', { preferred_language: 'de' });
  for (const video_enabled of [false, true]) {
    await dial('+33639980001');
    await main.getByText(call.talking).waitFor();
    const body = { callee_id: user.id, video_enabled };
    await service.request('POST', '/api/calls/initiate', { token: ben.token, body });
    await main.getByRole('button', { name: texts.incomingCall.accept }).waitFor();
    await press(main, call.hangUp);
    await main.getByRole('textbox', { name: call.to }).waitFor();
    await press(main, texts.incomingCall.decline);
  }
});

it('stays in sight as long as it lasts, and ends with the window', async () => {
  const { main, texts } = ana;
  await dial('+33639980001');
  await main.getByText(texts.phoneNumbers.call.talking).waitFor();
  await main.getByRole('link', { name: texts.tabs.contacts }).click();
  await main.getByText(texts.actas.record.micBusyCall).waitFor();
  await ana.hears(main, 10, 100);

  // The page lives on in the tray.
  await main.evaluate(() => window.close());
  await main.getByRole('textbox', { name: texts.phoneNumbers.call.to }).waitFor();
  await ana.hears(main);
  expect(await ana.isListenedTo(main)).toBe(false);
  expect((await ask('GET', '/calls/history')).calls[0]).toMatchObject({ status: 'ended' });
});

it('rings when somebody calls the own number, and is answered translated', async () => {
  const { main, texts, press } = ana;
  const wanted = { idempotency_key: 'one', country: 'FR', type: 'local' };
  const { data: number } = await ask('POST', '/phone-numbers', wanted);
  const ringHere = () => ask('PATCH', `/phone-numbers/${number.id}`, { answer_mode: 'app' });
  await expect.poll(ringHere, PATIENCE).toHaveProperty('data.answer_mode', 'app');

  await dial('+33639980005');
  // Who hangs up before the order is out has called nobody.
  const lastCall = async () => (await ask('GET', '/calls/history')).calls[0];
  await expect.poll(lastCall, PATIENCE).toMatchObject({ status: 'ringing' });
  await press(main, texts.phoneNumbers.call.hangUp);
  await main.getByText('+33 639 980 005').waitFor();
  await press(main, texts.incomingCall.accept);
  const callWindow = await ana.callWindow();
  await ana.hears(callWindow, 10, 100);
  const closed = callWindow.waitForEvent('close');
  await press(callWindow, texts.call.endCall);
  await closed;
});
