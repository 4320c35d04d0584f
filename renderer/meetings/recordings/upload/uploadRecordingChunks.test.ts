/*
 * Checks how an upload moves through its pieces, waits and gives up, with scripted answers in
 * place of the desktop bridge and a fake clock. The helper runs one upload to its end and reports
 * the outcome together with the start of each piece tried. Those starts matter because the next
 * one follows from the service's offset, not from the bytes sent.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AUTH_TOKEN_KEY } from '../../../core/constants';
import { storage } from '../../../core/storage';
import { uploadRecordingChunks } from './uploadRecordingChunks';

type Answer = [status: number, cuerpo?: object] | 'cut';

const subirTrozo = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('desktopApi', { actas: { subirTrozo } });
  storage.setItem(AUTH_TOKEN_KEY, 'token');
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  subirTrozo.mockReset();
});

/** Sends a recording of 10 bytes in chunks of 4. Answers what became of it, and where each began. */
async function send(...answers: Answer[]) {
  const starts: number[] = [];
  subirTrozo.mockImplementation(async (_path: string, start: number) => {
    starts.push(start);
    // The last answer stays and repeats, so a single one can stand for a service that never
    // recovers.
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    if (!answer || answer === 'cut') return { success: false, error: 'fetch failed' };
    return { success: true, status: answer[0], cuerpo: answer[1] ?? null };
  });
  const ticket = { url: '/api/jobs/7/upload', metodo: 'PATCH', chunkBytes: 4 };
  const upload = { ticket, ruta: '/r.webm', bytes: 10, desde: 0, onProgress: () => {} };
  // Caught at once, since it may reject while the clock runs; a refusal then shows up as its code.
  const outcome = uploadRecordingChunks(upload).catch((error) => error.codigo);
  await vi.runAllTimersAsync();
  return { outcome: await outcome, starts };
}

const at = (offset: number, status = 200): Answer => [status, { offset }];

it('sends the pieces of several recordings one after the other', async () => {
  let [running, most] = [0, 0];
  subirTrozo.mockImplementation(async (_path: string, start: number, length: number) => {
    running += 1;
    most = Math.max(most, running);
    // Holds each call open for a while, so that two sent at once would raise the maximum to 2.
    await new Promise((resolve) => setTimeout(resolve, 10));
    running -= 1;
    return { success: true, status: 200, cuerpo: { offset: start + length } };
  });
  const ticket = { url: '/api/jobs/7/upload', metodo: 'PATCH', chunkBytes: 4 };
  const upload = { ticket, ruta: '/r.webm', bytes: 10, desde: 0, onProgress: () => {} };
  const ends = Promise.all([uploadRecordingChunks(upload), uploadRecordingChunks(upload)]);
  await vi.runAllTimersAsync();
  expect([await ends, most]).toMatchObject([[{ terminada: true }, { terminada: true }], 1]);
});

it('goes on from where the service stands, whatever was sent', async () => {
  // Start 0 gets 4; the cut and the 503 leave it at 4 for two more tries; then come 8, back to 2
  // by the 409, 6 and 10.
  const { outcome, starts } = await send(at(4), 'cut', [503], at(8), at(2, 409), at(6), at(10));
  expect(starts).toEqual([0, 4, 4, 4, 8, 2, 6]);
  expect(outcome).toEqual({ terminada: true, offset: 10 });
});

it.each<[string, Answer, object]>([
  ['no network', 'cut', { seguirDesde: 4, porque: 'SIN_RED' }],
  ['a service in trouble', [503, { error: 'TRY_AGAIN' }], { seguirDesde: 4, porque: 'TRY_AGAIN' }],
  ['no offset', [200], { seguirDesde: 4, porque: 'SIN_AVANZAR' }],
])('waits six times, and then stops with what it has: %s', async (_name, answer, outcome) => {
  const began = Date.now();
  const sent = await send(at(4), answer);
  expect(sent.outcome).toEqual({ terminada: false, ...outcome });
  // One piece from 0, then seven tries from 4 with six waits between them: eight calls.
  expect([sent.starts.length, Date.now() - began]).toEqual([8, 61_000]);
});

// The first two resolve as a stop that has to begin from zero; the last two reject, and a 404
// without a code becomes HTTP_404.
it.each<[Answer, unknown]>([
  [[410], { terminada: false, hayQueEmpezarDeCero: true, porque: 'UPLOAD_EXPIRED' }],
  [
    [409, { error: 'NOT_UPLOADING' }],
    { terminada: false, hayQueEmpezarDeCero: true, porque: 'NOT_UPLOADING' },
  ],
  [[413, { error: 'TOO_LONG' }], 'TOO_LONG'],
  [[404], 'HTTP_404'],
])('asks no more after %j', async (answer, outcome) => {
  expect(await send(answer)).toEqual({ outcome, starts: [0] });
});
