import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let ana: TestUser;
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana');
});
afterAll(() => service.close());

const ask = async (method: string, path = '', body?: unknown) =>
  (await service.request(method, `/api/voice-fingerprints${path}`, { token: ana.token, body }))
    .body;

/** As a browser records it: lengths left open, and a last block after 9.5 seconds. */
const RECORDING = Buffer.from(
  [
    '1a45dfa380',
    '1853806701ffffffffffffff',
    '1f43b67501ffffffffffffffe7820bb8a38481000080',
    '1f43b67501ffffffffffffffe7822328a3848101f480',
  ].join(''),
  'hex',
);

async function record(name: string) {
  const form = new FormData();
  form.set('audio', new File([RECORDING], 'voice.webm', { type: 'audio/webm' }));
  form.set('fingerprint_name', name);
  return (await ask('POST', '', form)).data;
}

it('keeps fingerprints, one of them as the default', async () => {
  const first = await record('Mi voz');
  expect(first).toMatchObject({ fingerprint_name: 'Mi voz', duration_seconds: 9.5 });
  const second = await record('Con catarro');
  const defaults = async () =>
    (await ask('GET')).fingerprints.map((one: { is_default: boolean }) => one.is_default);
  expect(await defaults()).toEqual([true, false]);
  await ask('PUT', `/${second.id}/set-default`, {});
  expect(await defaults()).toEqual([false, true]);
  await ask('DELETE', `/${second.id}`);
  expect(await defaults()).toEqual([true]);
  expect((await ask('GET', `/${first.id}`)).data.embedding.length).toBeGreaterThan(0);
});
