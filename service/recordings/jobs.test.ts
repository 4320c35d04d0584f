/*
 * Tests the jobs for recordings over HTTP and the socket, from the upload in pieces to the
 * finished minutes. open announces a size, send uploads bytes from an offset, and order runs one
 * job to its end while collecting the states it reports. The tests share ana and her jobs, and the
 * one about pages needs the jobs that earlier tests left behind, so it can't run alone.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let ana: TestUser;
let ben: TestUser;

beforeAll(async () => {
  service = await startTestService({ jobStepMs: 5 });
  ana = await service.signUp('ana');
  ben = await service.signUp('ben');
});
afterAll(() => service.close());

/** Its one block lies a second after its beginning. */
const WEBM = Buffer.from('1a45dfa3801f43b6758be78203e8a38581000080aa', 'hex');

const ask = (method: string, path: string, body?: unknown, token = ana.token) =>
  service.request(method, `/api/jobs${path}`, { token, body });

/**
 * Wishes come last in the body, so they replace defaults such as the Spanish source.
 */
const open = async (bytes: number, order: object = {}): Promise<number> => {
  const recording = { kind: 'audio', filename: 'reunion_1.webm', bytes };
  const answer = await ask('POST', '', {
    ...recording,
    sources: ['es'],
    with_acta: true,
    ...order,
  });
  expect(answer).toMatchObject({ status: 200, body: { upload: { method: 'PATCH', offset: 0 } } });
  return answer.body.id;
};

/**
 * Status and body come back as a pair, so that one comparison covers both.
 */
const send = async (id: number, offset: number, body: Buffer, token = ana.token) => {
  const headers = { 'X-Offset': String(offset) };
  const answer = await service.request('PATCH', `/api/jobs/${id}/upload`, { token, body, headers });
  return [answer.status, answer.body];
};

/** Sends a recording and follows its job to the end: the states, and the last notice. */
async function order(audio: Buffer, wishes: object = {}) {
  const socket = service.connect('/', ana.token);
  // The job is opened only after the socket is connected, so its first notices aren't lost.
  await new Promise<void>((resolve) => socket.once('connect', resolve));
  const id = await open(audio.length, wishes);
  const states: string[] = [];
  // biome-ignore lint/suspicious/noExplicitAny: any JSON value
  const last = new Promise<any>((resolve) => {
    socket.on('job_updated', (job) => {
      // Once a job has an acta with a step, that step stands in for the job's own state, so one
      // list covers the whole way.
      const state = job.acta?.step ?? job.state;
      // Several notices in a row may carry the same state; only changes are kept.
      if (states.at(-1) !== state) states.push(state);
      // Either state ends the wait. A job that reaches neither leaves the test hanging until its
      // timeout.
      if (['rejected', 'ready'].includes(state)) resolve(job);
    });
  });
  await send(id, 0, audio);
  expect((await ask('POST', `/${id}/complete`)).status).toBe(200);
  const job = await last;
  socket.disconnect();
  return { id, states, job };
}

it('takes every byte once and in order, and only from the owner', async () => {
  const id = await open(6);
  const [first, second] = [Buffer.from('abc'), Buffer.from('def')];
  expect(await send(id, 0, first, ben.token)).toEqual([404, { error: 'NOT_FOUND' }]);
  expect(await send(id, 0, first)).toEqual([200, { offset: 3 }]);
  // The refusal names the offset that counts, so a sender can tell where to go on.
  const mismatch = [409, { error: 'OFFSET_MISMATCH', offset: 3 }];
  // After three of six bytes, a repeat from 0, a gap at 4, an empty piece and a piece reaching
  // byte 7 all fail. None of them moves the offset, as the last piece shows when it is taken at 3.
  expect(await send(id, 0, first)).toEqual(mismatch);
  expect(await send(id, 4, second)).toEqual(mismatch);
  expect(await send(id, 3, Buffer.alloc(0))).toEqual(mismatch);
  expect(await send(id, 3, Buffer.from('defg'))).toEqual(mismatch);
  // Three bytes are still due, so the upload can't be completed yet.
  expect((await ask('POST', `/${id}/complete`)).body).toMatchObject({ error: 'NOT_UPLOADING' });
  expect(await send(id, 3, second)).toEqual([200, { offset: 6 }]);
  // The answer to "complete" may get lost: asking for a check again does as well.
  expect((await ask('POST', `/${id}/retry`)).status).toBe(200);
  // Once the check was asked for, the upload is over, even for an empty piece at the right offset.
  expect(await send(id, 6, Buffer.alloc(0))).toEqual([409, { error: 'NOT_UPLOADING' }]);
});

it('walks a recording through its states to its minutes', async () => {
  const { id, states } = await order(WEBM, { sources: ['es', 'de'], acta_language: 'de' });
  const road = ['checking', 'queued', 'running', 'waiting', 'writing', 'ready'];
  expect(states).toEqual(road);
  const pdf = await ask('GET', `/${id}/result?format=acta.pdf`);
  // Latin-1 turns each byte into one character, so binary parts do no harm, and the s flag lets
  // the dots run across line breaks. The end is strict: nothing may follow the newline after the
  // marker.
  expect(pdf.body.toString('latin1')).toMatch(/^%PDF-.*Hallo, wie geht es dir\?.*%%EOF\n$/s);
  expect((await ask('GET', `/${id}/result?format=acta.md`)).body.toString()).toContain('1: Hallo');
  expect((await ask('GET', `/${id}/result?format=acta.md`, undefined, ben.token)).status).toBe(404);
});

it('writes only Markdown where a PDF lacks the letters', async () => {
  const { id } = await order(WEBM, { sources: ['ja'] });
  // The missing PDF doesn't spoil the job: it still becomes ready, and the Markdown has the
  // Japanese text.
  expect((await ask('GET', `/${id}/result?format=acta.pdf`)).status).toBe(404);
  expect((await ask('GET', `/${id}/result?format=acta.md`)).body.toString()).toContain('元気');
});

it('refuses what is no audio, with a reason', async () => {
  // The bytes are accepted on upload; the rejection comes only from the job that follows.
  const { job } = await order(Buffer.from('no sound'));
  expect(job).toMatchObject({ state: 'rejected', refusal: { code: 'UNREADABLE' } });
});

it('lists own jobs by pages, newest first', async () => {
  const newest = await open(1);
  const { jobs, next } = (await ask('GET', '?limit=2')).body;
  // Neighbouring ids are expected because ana alone has opened jobs here.
  expect(jobs.map(({ id }: { id: number }) => id)).toEqual([newest, newest - 1]);
  // next continues after the page already seen: with the newest two delivered, the third follows.
  expect((await ask('GET', `?limit=1&before=${next}`)).body.jobs[0].id).toBe(newest - 2);
  // Ben's attempts on ana's jobs gave him none of his own, and null says that no page follows.
  expect((await ask('GET', '', undefined, ben.token)).body).toEqual({ jobs: [], next: null });
});
