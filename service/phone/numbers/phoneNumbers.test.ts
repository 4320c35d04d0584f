/*
 * Exercises the phone number calls through requests to a running service. One service and the
 * users ana and bea serve all tests, so what one test orders is still there in the next; the first
 * test counts ana's numbers and relies on running first. Orders and reviews settle on a timer,
 * which is why the final status is polled.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../../testing';

let service: TestService;
let ana: TestUser;
let bea: TestUser;
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana');
  bea = await service.signUp('bea');
});
afterAll(() => service.close());

/**
 * Settling takes 1500 ms, longer than the one second that expect.poll waits by default.
 */
const PATIENCE = { timeout: 10_000 };
const PARIS = { country: 'FR', type: 'local' };
const MOBILE = { country: 'GB', type: 'mobile' };

/**
 * Sends as ana unless another user is given. The default is evaluated at each call, after
 * beforeAll has set ana.
 */
async function ask(method: string, path: string, body?: unknown, { token } = ana) {
  const answer = await service.request(method, `/api/phone-numbers${path}`, { token, body });
  return { status: answer.status, error: answer.body.error, ...answer.body };
}

/**
 * A fresh key makes each call an order of its own; without it, equal orders would be taken for
 * repeats.
 */
const order = (wanted: object, user = ana) =>
  ask('POST', '', { idempotency_key: randomUUID(), ...wanted }, user);

const statusOf = async (id: number) => (await ask('GET', `/${id}`)).data.status;

/**
 * Returns the error code in place of the id when the upload is refused, so a test can check
 * either. The default content starts as the service demands.
 */
async function upload(name: string, content = '%PDF-1.7'): Promise<string> {
  const form = new FormData();
  form.append('file', new File([content], name));
  const { error, data } = await ask('POST', '/documents', form);
  return error ?? data.document_id;
}

it('gives a number once for each key, however often it is asked', async () => {
  const { data: free } = await ask('GET', '/available?country=FR&type=local');
  const wanted = { idempotency_key: 'once', ...PARIS, number: free[0].number };
  // Sent together, the three must share one number: the first to be handled does the work and the
  // others find its record.
  const answers = await Promise.all([1, 2, 3].map(() => ask('POST', '', wanted)));
  const { id } = answers[0]?.data ?? {};
  expect(answers.map(({ data }) => data.id)).toEqual([id, id, id]);
  expect((await ask('GET', '')).data).toHaveLength(1);
  // The same key with other content is refused, not answered with the first number.
  const other = await ask('POST', '', { ...wanted, number: free[1].number });
  expect(other.error).toBe('idempotency_key_reused');
  expect((await order({ ...PARIS, number: free[0].number }, bea)).error).toBe('number_taken');
  await expect.poll(() => statusOf(id), PATIENCE).toBe('active');

  // Somebody else's number looks the same as one that doesn't exist.
  expect((await ask('GET', `/${id}`, undefined, bea)).status).toBe(404);
  expect((await ask('DELETE', `/${id}`, undefined, bea)).status).toBe(404);
  // The answer to the first may be lost.
  for (const _ of [1, 2]) expect((await ask('DELETE', `/${id}`)).data.status).toBe('released');
  // Releasing has made the number free for others.
  expect((await order({ ...PARIS, number: free[0].number }, bea)).status).toBe(200);
});

it('reviews the papers that a country asks for, and takes corrected ones', async () => {
  const holder = { name: 'Ana', phone: '+34600111222' };
  const withPaper = async (name: string) => ({
    holder,
    identity: { document_id: await upload(name) },
  });
  expect(await upload('nota.txt', 'hola')).toBe('document_rejected');
  expect(await order({ ...MOBILE, requirements: { holder } })).toMatchObject({
    error: 'requirements_incomplete',
    data: { fields: ['identity'] },
  });
  // The name marks the paper as expired. The upload still succeeds, and the refusal comes only
  // with the review.
  const requirements = await withPaper('DNI Caducado.pdf');
  // The paper is ana's, so bea can't use its id.
  expect((await order({ ...MOBILE, requirements }, bea)).error).toBe('document_rejected');

  const { data: number } = await order({ ...MOBILE, requirements });
  expect(number).toMatchObject({ status: 'documents_review', number: null, answer_modes: [] });
  // A review goes on after a restart.
  await service.restart();
  // The restart loses the timer, so the new service has to pick the row up from its stored status.
  await expect.poll(() => statusOf(number.id), PATIENCE).toBe('declined');
  const { fields } = (await ask('GET', `/${number.id}/requirements`)).data;
  expect(fields).toMatchObject([
    { id: 'holder', state: 'accepted' },
    { id: 'identity', state: 'declined', reason: 'documents_expired' },
  ]);

  // Only identity is sent, because the holder was accepted in the first review.
  const { identity } = await withPaper('dni.pdf');
  const correction = { idempotency_key: 'correction', requirements: { identity } };
  // The second round would fail as not_correctable, the status being documents_review by then, if
  // its key weren't recognised.
  for (const _ of [1, 2]) {
    const { data } = await ask('PUT', `/${number.id}/requirements`, correction);
    expect(data.status).toBe('documents_review');
  }
  await expect.poll(() => statusOf(number.id), PATIENCE).toBe('active');
  // The next of the kind needs no papers.
  const { data: again } = await ask('GET', '/requirements?country=GB&type=mobile');
  expect(again.already_approved).toBe(true);
  expect((await order(MOBILE)).data.status).toBe('ordering');
});

it('knows cities by several names, and wants the address to lie there', async () => {
  const free = async (near: string) =>
    (await ask('GET', `/available?country=DE&type=local&near=${encodeURIComponent(near)}`)).data;
  // "múnich" loses its accent and matches the name Munich, while 80331 begins with the postal code
  // start 80. Both lead to the same place.
  expect(await free('múnich')).toEqual(await free('80331'));
  expect(await free('Atlantis')).toBeUndefined();
  const requirements = {
    holder: { name: 'Ana', phone: '+34600111222' },
    use: 'Private',
    tax: '12345678901',
    address: { street: 'Jungfernstieg 1', city: 'Hamburg', postal_code: '20095', country: 'DE' },
    proof: { document_id: await upload('recibo.pdf') },
  };
  const wanted = { country: 'DE', type: 'local', requirements };
  expect((await order({ ...wanted, near: 'Berlin' })).error).toBe('address_outside_area');
  // Hamburgo is another name of the place where the address lies. The area is kept as the person
  // wrote it.
  expect((await order({ ...wanted, near: 'Hamburgo' })).data.area).toBe('Hamburgo');
});

it('keeps settings that make sense, and refuses others', async () => {
  const { id } = (await order(PARIS)).data;
  // The order hasn't settled yet, and settings can be changed only on an active number.
  expect((await ask('PATCH', `/${id}`, { answer_mode: 'off' })).error).toBe('not_configurable');
  await expect.poll(() => statusOf(id), PATIENCE).toBe('active');
  // Each key is the error expected for the change beside it.
  const refusals = {
    answer_mode_not_available: { answer_mode: 'ai' },
    bad_forward_number: { answer_mode: 'forward' },
    language_pair_not_supported: { caller_language: 'xx' },
    bad_original_volume: { original_volume: 41 },
    bad_ring_user: { ring_users: [bea.id] },
  };
  for (const [error, changes] of Object.entries(refusals)) {
    expect((await ask('PATCH', `/${id}`, changes)).error).toBe(error);
  }
  const settings = { answer_mode: 'forward', forward_to: '+34600111222', caller_language: 'fr' };
  expect((await ask('PATCH', `/${id}`, settings)).data).toMatchObject(settings);
});
