/*
 * Drives the uploader through whole orders, with one row in memory for the database and scripted
 * replies for the service. The replaced database methods change that row, the uploader and the job
 * news read it back, and the tests check the state it ends in. The setup gives a saved recording
 * of 10 bytes and pieces of 4, so an undisturbed upload sends from 0, 4 and 8. The uploader is one
 * shared object, so it is emptied after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callSocketService } from '../../../core/sockets';
import { fakeService, type Reply, signInAs } from '../../../core/testing';
import { GrabacionesDatabase, type MeetingRecording } from '../../../store';
import { toActasJob } from '../jobs';
import { markFailedRecording, markReadyRecording } from './jobNews';
import { RecordingUploader } from './recordingUploader';

const BYTES = 10;
const ORDER = { idiomas: ['es'], conActa: true };

let recording: MeetingRecording;
let service: ReturnType<typeof fakeService>;
const subirTrozo = vi.fn(async (_path: string, start: number, length: number) => ({
  success: true,
  status: 200,
  cuerpo: { offset: start + length },
}));

/** One row, in place of the table. */
function keepOneRow() {
  // A new object each time: the uploader compares a row it read earlier with the present one to
  // notice news, and a row changed in place would look the same in both.
  const change = async (fields: Partial<MeetingRecording>) => {
    recording = { ...recording, ...fields };
  };
  const table: Partial<typeof GrabacionesDatabase> = {
    todas: async () => [recording],
    una: async () => recording,
    laDelTrabajo: async (id) => (recording.trabajoId === id ? recording : undefined),
    lasQueEstabanSubiendo: async () => (recording.estado === 'subiendo' ? [recording] : []),
    apuntarLoGrabado: async () => {},
    apuntarElEncargo: async () => {},
    // Without a reason this writes undefined, which wipes an earlier one.
    cambiarDeEstado: (_id, estado, motivoDelFallo) => change({ estado, motivoDelFallo }),
    apuntarElTrabajo: (_id, trabajoId, trabajoAbiertoEn) =>
      change({ trabajoId, trabajoAbiertoEn, subidoHasta: 0, estado: 'subiendo' }),
    avanzarLaSubida: async (_id, subidoHasta) => {
      await change({ subidoHasta });
      return true;
    },
    corregirLaSubida: (_id, subidoHasta) => change({ subidoHasta }),
    olvidarElTrabajo: (_id, motivoDelFallo) =>
      change({ trabajoId: undefined, estado: 'fallida', motivoDelFallo }),
  };
  for (const [name, operation] of Object.entries(table)) {
    vi.spyOn(GrabacionesDatabase, name as 'una').mockImplementation(operation as never);
  }
}

beforeEach(() => {
  for (const level of ['warn', 'error', 'log'] as const) vi.spyOn(console, level).mockReturnValue();
  const tamano = async () => ({ success: true, bytes: BYTES });
  vi.stubGlobal('desktopApi', { actas: { subirTrozo, tamano } });
  signInAs('ana');
  const row = { id: 1, ruta: '/r.webm', nombre: 'R', duracion: 9, bytes: BYTES };
  recording = { ...row, estado: 'guardada', conActa: false };
  keepOneRow();
  service = fakeService();
  const upload = { url: '/api/jobs/7/upload', complete: '/api/jobs/7/complete', chunk_bytes: 4 };
  service.replies['POST /jobs'] = { body: { id: 7, upload } };
});

afterEach(() => {
  RecordingUploader.olvidarTodo();
  signInAs(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  subirTrozo.mockClear();
});

/**
 * With an offset the service names where audio is missing; without one the uploader has to look
 * the job up.
 */
const closed = (offset?: number): Reply => ({
  status: 409,
  body: { error: 'NOT_UPLOADING', offset },
});

// The reply to completing the job decides the path: an offset of 4 sends 4 and 8 again, while
// without one the state in the job list counts, where checking means the audio arrived and
// cancelled that nothing will come of it.
it.each<[string, Reply[], string, object, number[]]>([
  ['has it all', [closed()], 'checking', { estado: 'encargada', trabajoId: 7 }, [0, 4, 8]],
  ['misses a part', [closed(4), {}], '', { estado: 'encargada' }, [0, 4, 8, 4, 8]],
  ['was cancelled', [closed()], 'cancelled', { estado: 'fallida' }, [0, 4, 8]],
])('asks a job that takes no more audio what became of it: it %s', async (...row) => {
  const [, answers, state, result, pieces] = row;
  service.replies['POST /jobs/7/complete'] = () => answers.shift() ?? {};
  service.replies['GET /jobs'] = { body: { jobs: [{ id: 7, state }] } };
  await RecordingUploader.encargar(1, ORDER);
  expect(recording).toMatchObject(result);
  expect(subirTrozo.mock.calls.map(([, start]) => start)).toEqual(pieces);
});

it('goes on with an upload by itself when the line is back', async () => {
  vi.useFakeTimers();
  const connected = vi.spyOn(callSocketService, 'on').mockReturnValue();
  subirTrozo.mockRejectedValue(new Error('fetch failed'));
  const order = RecordingUploader.encargar(1, ORDER);
  // Longer than the 61 seconds that the test of uploadRecordingChunks measures before an upload
  // stops.
  await vi.advanceTimersByTimeAsync(70_000);
  await order;
  vi.useRealTimers();
  expect(recording.estado).toBe('subiendo');
  subirTrozo.mockReset().mockImplementation(async (_path, start, length) => ({
    success: true,
    status: 200,
    cuerpo: { offset: start + length },
  }));
  service.replies['POST /jobs/7/complete'] = {};
  // The spy keeps the handler without attaching it, so the test runs it by hand; it returns no
  // promise, hence the polling below.
  connected.mock.calls.find(([event]) => event === 'connect')?.[1](undefined as never);
  await vi.waitFor(() => expect(recording.estado).toBe('encargada'));
});

it('orders the minutes of one that a full disk left open', async () => {
  recording = { ...recording, estado: 'grabando' };
  service.replies['POST /jobs/7/complete'] = {};
  // Loading only shows the row as saved, since nothing is being recorded; the stored state is put
  // right by the order that follows.
  expect(await RecordingUploader.cargar()).toMatchObject([{ estado: 'guardada' }]);
  await RecordingUploader.encargar(1, ORDER);
  expect(recording.estado).toBe('encargada');
});

it.each([
  [{ state: 'done', acta: { step: 'ready' } }, 'lista'],
  [{ state: 'done', acta: { step: 'not_ordered' } }, 'fallida'],
  [{ state: 'done', acta: { step: 'broken' } }, 'fallida'],
  [{ state: 'done', acta: { step: 'ready' }, failed: true }, 'fallida'],
  [{ state: 'running' }, 'encargada'],
])('takes from the job %j that its recording is now %s', async (wire, state) => {
  recording = { ...recording, estado: 'encargada', trabajoId: 7 };
  const job = toActasJob({ id: 7, with_acta: true, ...wire });
  if (!job) throw new Error('It is no job');
  // Both look at the same job, failure first. markReadyRecording would also take a failed row, but
  // asks for ready minutes and a job without a failure, so it leaves the failed cases alone.
  await markFailedRecording(job);
  await markReadyRecording(job);
  expect(recording.estado).toBe(state);
});
