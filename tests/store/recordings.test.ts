// @vitest-environment happy-dom
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AUTH_TOKEN_KEY } from '../../renderer/core/constants';
import { desktopApi } from '../../renderer/core/desktop';
import { callSocketService } from '../../renderer/core/sockets';
import { storage } from '../../renderer/core/storage';
import { fakeService } from '../../renderer/core/testing';
import {
  markFailedRecording,
  markReadyRecording,
  markRejectedRecording,
  RecordingUploader,
} from '../../renderer/meetings/recordings/upload';
import { GrabacionesDatabase, type MeetingRecording } from '../../renderer/store';
import { openStore, type TestStore } from './openStore';

/**
 * An upload whose job was noted this long ago counts as expired.
 */
const DAY_MS = 24 * 3_600_000;
const ORDER = { idiomas: ['es', 'en'], idiomaDelActa: 'en', conActa: true };
const ID = 1_700_000_000_000;

let store: TestStore;
let service: ReturnType<typeof fakeService>;
let uploads: Server;
/**
 * Its length serves as the offset in bytes, which holds only while the test sounds are plain
 * ASCII.
 */
let received: string;
/** Answers the next chunks in place of the service. */
let refusals: [status: number, body: object][];

beforeEach(async () => {
  store = openStore();
  await store.signIn('ana');
  storage.setItem(AUTH_TOKEN_KEY, 'token-of-ana');
  service = fakeService();
  // With four bytes a chunk, "abcdefghij" travels as "abcd", "efgh" and "ij", so a test can
  // interrupt it between chunks.
  const upload = { url: '/api/jobs/7/upload', complete: '/api/jobs/7/complete', chunk_bytes: 4 };
  service.replies['POST /jobs'] = { body: { id: 7, upload } };
  service.replies['POST /jobs/7/complete'] = {};

  received = '';
  refusals = [];
  uploads = createServer(async (request, response) => {
    let chunk = '';
    for await (const piece of request) chunk += piece;
    // Each request uses up one refusal, and a refused chunk is not kept. Once the list is empty,
    // chunks are accepted again.
    const refusal = refusals.shift();
    // A chunk at the wrong offset is dropped, and the answer tells how much is really there. With
    // "abcdef" received, a chunk sent at offset 4 changes nothing and is answered with 6, from
    // where the sender can go on.
    if (!refusal && Number(request.headers['x-offset']) === received.length) received += chunk;
    response.writeHead(refusal?.[0] ?? 200);
    response.end(JSON.stringify(refusal?.[1] ?? { offset: received.length }));
  });
  // Port 0 lets the system choose, so the address can be read only after the server listens.
  await once(uploads.listen(0, '127.0.0.1'), 'listening');
  store.jobs.host = `127.0.0.1:${(uploads.address() as AddressInfo).port}`;
});

afterEach(() => {
  // The uploader's state outlives a single test, so it is dropped before the server and the
  // database go away.
  RecordingUploader.olvidarTodo();
  // Closing the server by itself does not cut connections that are still busy.
  uploads.closeAllConnections();
  uploads.close();
  store.close();
});

/** As a killed application leaves it: sound in the file, and a row that was never closed. */
async function leaveRecording(sound: string): Promise<MeetingRecording> {
  const file = await desktopApi.actas.nuevaGrabacion(ID);
  const ruta = file.success ? file.ruta : '';
  // The row says 0 bytes although the file may hold more, as nothing updated it before the kill.
  const row = { id: ID, ruta, nombre: 'Feria', duracion: 5, bytes: 0 };
  await GrabacionesDatabase.empezar({ ...row, estado: 'grabando' });
  if (sound) await desktopApi.actas.anadirTrozo(ruta, new TextEncoder().encode(sound));
  // Turns the row from "grabando" into "guardada", the state from which the tests place their
  // orders.
  await RecordingUploader.retomarLoQueQuedo();
  return recording();
}

async function recording(): Promise<MeetingRecording> {
  const found = await GrabacionesDatabase.una(ID);
  if (!found) throw new Error('The recording is gone');
  return found;
}

it('sends all that a killed application had recorded', async () => {
  expect(await leaveRecording('abcdefghij')).toMatchObject({ estado: 'guardada', bytes: 0 });
  // Two orders at the same moment, like a double click, must share one job and one upload.
  await Promise.all([RecordingUploader.encargar(ID, ORDER), RecordingUploader.encargar(ID, ORDER)]);
  expect(received).toBe('abcdefghij');
  expect(service.count('POST /jobs')).toBe(1);
  // The size comes from the file, not from the row, which still said 0.
  expect(service.requests[0]?.body).toMatchObject({ bytes: 10, filename: 'Feria.webm' });
  expect(await recording()).toMatchObject({
    estado: 'encargada',
    bytes: 10,
    trabajoId: 7,
    ...ORDER,
  });
});

it('orders nothing for a recording whose sound is gone', async () => {
  await leaveRecording('');
  // Fails before the service is asked, so no job is left behind, and the recording keeps its
  // state.
  await expect(RecordingUploader.encargar(ID, ORDER)).rejects.toMatchObject({ name: 'AudioGone' });
  expect(service.count('POST /jobs')).toBe(0);
  expect((await recording()).estado).toBe('guardada');
});

it('goes on with an upload that a kill cut, unless its day has passed', async () => {
  const { ruta } = await leaveRecording('abcdefghij');
  await GrabacionesDatabase.apuntarLoGrabado(ID, 5, 10);
  // The service has six bytes while the row will note only four: the kill came before the last
  // answer was written down.
  received = 'abcdef';
  await GrabacionesDatabase.apuntarElTrabajo(ID, 7, Date.now());
  await GrabacionesDatabase.avanzarLaSubida(ID, 4);
  // Progress never goes backwards: 3 after 4 is turned down and reported as false.
  expect(await GrabacionesDatabase.avanzarLaSubida(ID, 3)).toBe(false);
  await RecordingUploader.retomarLoQueQuedo();
  expect([received, (await recording()).estado]).toEqual(['abcdefghij', 'encargada']);

  // The same recording now has a job that is exactly one day old. It fails without its job id but
  // keeps `ruta`, so the sound can still be ordered anew.
  await GrabacionesDatabase.apuntarElTrabajo(ID, 8, Date.now() - DAY_MS);
  await RecordingUploader.retomarLoQueQuedo();
  const failed = {
    estado: 'fallida',
    motivoDelFallo: 'UPLOAD_EXPIRED',
    trabajoId: undefined,
    ruta,
  };
  expect(await recording()).toMatchObject(failed);
});

it('can be ordered again once its job is gone', async () => {
  await leaveRecording('abcdefghij');
  // Only the first chunk is refused; the upload then stops with the job id still in the row.
  refusals = [[404, { error: 'NOT_FOUND' }]];
  await RecordingUploader.encargar(ID, ORDER);
  const failed = { estado: 'fallida', motivoDelFallo: 'NOT_FOUND' };
  expect(await recording()).toMatchObject({ ...failed, trabajoId: 7 });
  // An error other than NOT_FOUND does not prove that the job is gone, so the id stays and just
  // the reason changes.
  service.replies['POST /jobs/7/retry'] = { status: 500, body: { success: false, error: 'BUSY' } };
  await RecordingUploader.volverAComprobarlo(ID);
  expect(await recording()).toMatchObject({ trabajoId: 7, motivoDelFallo: 'BUSY' });
  // Now the service denies knowing the job, and the id is cleared. Only then does the next order
  // create a new job instead of going on with the old one.
  service.replies['POST /jobs/7/retry'] = { status: 404, body: { error: 'NOT_FOUND' } };
  await RecordingUploader.volverAComprobarlo(ID);
  expect(await recording()).toMatchObject({ ...failed, trabajoId: undefined });
  await RecordingUploader.encargar(ID, ORDER);
  expect([received, (await recording()).estado]).toEqual(['abcdefghij', 'encargada']);
});

it('learns when its minutes are ready, or why its audio was rejected', async () => {
  await leaveRecording('abc');
  await RecordingUploader.encargar(ID, ORDER);
  const done = { id: 7, estado: 'done', conActa: true };
  // The job is done, but minutes were ordered and are still being written, so the recording is not
  // ready yet.
  expect(await markReadyRecording({ ...done, pasoDelActa: 'writing' } as never)).toBe(false);
  // Also one that only seems to have failed: the answer to the end of its upload got lost.
  for (const estado of ['encargada', 'fallida'] as const) {
    await GrabacionesDatabase.cambiarDeEstado(ID, estado);
    expect(await markReadyRecording({ ...done, pasoDelActa: 'ready' } as never)).toBe(true);
    expect((await recording()).estado).toBe('lista');
  }
  const job = { id: 7, estado: 'rejected', rechazo: { motivo: 'NO_SPEECH' } } as never;
  // The second call finds the rejection already noted and returns false, so a repeated notice does
  // not count as news.
  expect([await markRejectedRecording(job), await markRejectedRecording(job)]).toEqual([
    true,
    false,
  ]);
  expect(await recording()).toMatchObject({ estado: 'fallida', motivoDelFallo: 'NO_SPEECH' });
});

// Each row pairs what the service says of a job with the reason kept in the recording. The last
// one is done as a job, yet its minutes broke, which counts as a failure too.
it.each([
  [{ estado: 'failed' }, 'REFUSED'],
  [{ estado: 'cancelled' }, 'REFUSED'],
  [{ estado: 'expired' }, 'UPLOAD_EXPIRED'],
  [{ estado: 'done', conActa: true, pasoDelActa: 'broken' }, 'REFUSED'],
])('can be ordered again when nothing comes of its job: %j', async (job, reason) => {
  await leaveRecording('abc');
  await RecordingUploader.encargar(ID, ORDER);
  expect(await markFailedRecording({ id: 7, ...job } as never)).toBe(true);
  const failed = { estado: 'fallida', motivoDelFallo: reason, trabajoId: undefined };
  expect(await recording()).toMatchObject(failed);
  await RecordingUploader.encargar(ID, ORDER);
  // The first job id was dropped, so the second order asks the service for another job.
  expect(service.count('POST /jobs')).toBe(2);
});

it('forgets an upload whose sound is gone', async () => {
  const { ruta } = await leaveRecording('abcdefghij');
  await GrabacionesDatabase.apuntarLoGrabado(ID, 5, 10);
  await GrabacionesDatabase.apuntarElTrabajo(ID, 7, Date.now());
  // The row still promises ten bytes and a running job, but the file is gone. Following it must
  // clear the job rather than try again at each start.
  await desktopApi.actas.borrar(ruta);
  await RecordingUploader.seguir(ID);
  const forgotten = { estado: 'fallida', motivoDelFallo: undefined, trabajoId: undefined };
  expect(await recording()).toMatchObject(forgotten);
});

describe('an upload of which only the last answer is missing', () => {
  beforeEach(async () => {
    // Has to be in place before the uploader subscribes, as a test below takes the handler from
    // this spy. The real `on` still runs.
    vi.spyOn(callSocketService, 'on');
    await leaveRecording('abcdefghij');
    // Only `setTimeout` is faked: the pauses between attempts pass at once, while the requests to
    // the local server run in real time.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    service.replies['POST /jobs/7/complete'] = 'no answer';
    const order = RecordingUploader.encargar(ID, ORDER);
    // Moves on a second at a time until the uploader gives up, so the test does not depend on the
    // number or length of its pauses.
    while ((await recording()).estado !== 'fallida') await vi.advanceTimersByTimeAsync(1000);
    await order;
    vi.useRealTimers();
    // All the sound has arrived, so the job id must survive: it is what a later retry asks about.
    expect(await recording()).toMatchObject({ motivoDelFallo: 'SIN_RED', trabajoId: 7 });
    service.replies['POST /jobs/7/retry'] = {};
  });

  it.each([
    [
      'the line is back',
      () => vi.mocked(callSocketService.on).mock.lastCall?.[1](undefined as never),
    ],
    ['somebody looks', () => RecordingUploader.retomarLoQueQuedo()],
  ])('is confirmed when %s', async (_when, act) => {
    await act();
    // The handler may return before its work is done, so the state is polled.
    await vi.waitFor(async () => expect((await recording()).estado).toBe('encargada'));
  });

  it('keeps what the service told of it meanwhile', async () => {
    // The rejection is written while the retry is still under way. The good answer that follows
    // must not overwrite it with "encargada".
    service.replies['POST /jobs/7/retry'] = async () => {
      const rechazo = { motivo: 'NO_SPEECH' };
      await markRejectedRecording({ id: 7, estado: 'rejected', rechazo } as never);
      return {};
    };
    await RecordingUploader.volverAComprobarlo(ID);
    expect(await recording()).toMatchObject({ estado: 'fallida', motivoDelFallo: 'NO_SPEECH' });
  });
});

it('is neither sent nor shown for the next person', async () => {
  await leaveRecording('abcdefghij');
  const seen = vi.fn();
  RecordingUploader.escuchar(seen);
  store.afterAnswer = async (channel) => {
    if (channel !== 'actas:subir-trozo') return;
    // Runs once: the person changes after the first chunk and not again.
    store.afterAnswer = async () => {};
    // The main process has sent "abcd", but the page has not heard of it yet. The uploader wakes
    // up in the database of another person and must neither send the rest nor complete the job.
    await store.signIn('bea');
    RecordingUploader.olvidarTodo();
  };
  await RecordingUploader.encargar(ID, ORDER);
  expect(received).toBe('abcd');
  expect(service.count('POST /jobs/7/complete')).toBe(0);
  // Listeners are told of an empty list, so nothing of the former person stays on the screen.
  expect(seen.mock.lastCall).toEqual([[]]);
  expect(await GrabacionesDatabase.todas()).toEqual([]);
});
