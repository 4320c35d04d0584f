import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeService, signInAs } from '../../../core/testing';
import { jobStateTextKey, jobStepperStep, refusalTextKey, toActasJob } from './actasJob';
import { checkActasLanguages } from './checkActasLanguages';
import { downloadJobResult, listJobs, openJob, parseJobPath } from './jobsApi';

const done = { state: 'done', with_acta: true };

it.each([
  [{ state: 'archived' }, 'actas.jobs.states.queued', 'transcripcion'],
  [{ state: 'uploading' }, 'actas.jobs.states.uploading', 'subida'],
  [
    { state: 'checking', check: { position: 0 } },
    'actas.jobs.states.checkingQueued',
    'comprobando',
  ],
  [{ state: 'checking', check: { running: true } }, 'actas.jobs.states.checking', 'comprobando'],
  [{ state: 'cancelled', with_acta: true }, 'actas.jobs.states.failed', null],
  [{ state: 'done' }, 'actas.jobs.states.done', 'lista'],
  [{ state: 'done', failed: true }, 'actas.jobs.states.failed', 'lista'],
  [done, 'actas.jobs.acta.waiting', 'cola'],
  [{ ...done, acta: { step: 'writing' } }, 'actas.jobs.acta.writing', 'redactando'],
  [{ ...done, acta: { step: 'ready' } }, 'actas.jobs.acta.ready', 'lista'],
  [{ ...done, acta: { step: 'not_ordered' } }, 'actas.jobs.acta.notOrdered', null],
])('reads the job %j as %s, at %s', (wire, text, step) => {
  const job = toActasJob({ id: 7, ...wire });
  expect(job && [jobStateTextKey(job), jobStepperStep(job)]).toEqual([text, step]);
});

it('takes from a job only what has the right kind', () => {
  expect(toActasJob({ state: 'done' })).toBeUndefined();
  const odd = { id: 7, name: 5, progress: 140, speakers: '2', with_acta: 1, refusal: { code: '' } };
  expect(toActasJob(odd)).toMatchObject({ progreso: 100, conActa: false, estado: 'queued' });
  expect(toActasJob({ id: 7, progress: '50' })?.progreso).toBe(0);
  expect(refusalTextKey({ motivo: 'TOO_LONG', detalle: ' 5 h ' })).toEqual({ text: '5 h' });
  const key = 'actas.list.refusal.TOO_LONG';
  expect(refusalTextKey({ motivo: 'TOO_LONG', detalle: ' ' })).toEqual({ key });
});

it.each([
  [['es'], undefined, undefined],
  [['es', ''], undefined, 'faltan_idiomas'],
  [['es', 'es', 'es', 'es', 'es', 'es'], undefined, 'demasiados_idiomas'],
  [['es', 'es'], undefined, 'idiomas_repetidos'],
  [['es', 'tlh'], undefined, 'idioma_desconocido'],
  [['es', 'en'], undefined, 'falta_idioma_del_acta'],
  [['es', 'en'], 'de', undefined],
])('checks the languages %j with minutes in %s: %s', (idiomas, idiomaDelActa, porque) => {
  const choice = { idiomas, idiomaDelActa, conActa: true };
  const check = checkActasLanguages({ ...choice, losQueAdmiteElServidor: ['es', 'en', 'de'] });
  expect(check).toEqual(porque ? { listo: false, porque } : { listo: true });
});

it('follows the service only to paths of jobs', () => {
  const path = '/jobs/42/upload';
  expect(parseJobPath(`/api${path}`)).toEqual({ path, trabajo: 42, tipo: 'upload' });
  for (const foreign of [
    '/jobs/0/upload',
    '/jobs/42/download',
    'https://evil.example/jobs/1/upload',
  ]) {
    expect(() => parseJobPath(foreign)).toThrow('El servidor dio');
  }
});

describe('the requests', () => {
  let service: ReturnType<typeof fakeService>;
  beforeEach(() => {
    for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
    service = fakeService();
    signInAs('ana');
  });
  afterEach(() => {
    signInAs(null);
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });

  const order = {
    filename: 'a.webm',
    bytes: 5,
    idiomas: ['es'],
    idiomaDelActa: 'de',
    conActa: true,
  };

  it('open a job once, whatever becomes of the answer', async () => {
    service.replies['POST /jobs'] = 'no answer';
    const open = () => openJob(order, async (id) => id === 5);
    await expect(open()).rejects.toMatchObject({ estado: 0, codigo: 'SIN_RED' });
    expect(service.count('POST /jobs')).toBe(1);
    // It was opened all the same, as the next press finds out; the others are none of its.
    const like = { name: 'a.webm', state: 'uploading' };
    const jobs = [
      { ...like, id: 5 },
      { ...like, id: 4, state: 'expired' },
      { ...like, id: 3 },
    ];
    service.replies['GET /jobs'] = { body: { jobs } };
    expect(await open()).toMatchObject({ id: 3, url: '/api/jobs/3/upload', metodo: 'PATCH' });
    expect(service.count('POST /jobs')).toBe(1);
    const body = { error: 'QUEUE_FULL', message: 'Too many' };
    service.replies['POST /jobs'] = { status: 429, body };
    await expect(open()).rejects.toMatchObject({ estado: 429, codigo: 'QUEUE_FULL' });
    const upload = { url: '/api/jobs/7/upload', complete: '/api/jobs/7/complete', chunk_bytes: 9 };
    service.replies['POST /jobs'] = { body: { id: 7, upload } };
    expect(await open()).toMatchObject({ id: 7, metodo: 'PATCH', chunkBytes: 9 });
    expect(service.requests.at(-1)?.body).toEqual({
      kind: 'audio',
      filename: 'a.webm',
      bytes: 5,
      sources: ['es'],
      with_acta: true,
    });
    service.replies['POST /jobs'] = { body: { id: 7, upload: {} } };
    await expect(open()).rejects.toThrow('sin decir cómo subir el audio');
  });

  it('read jobs and minutes', async () => {
    service.replies['GET /jobs'] = { body: { jobs: [{ id: 1 }, { name: 'no id' }], next: '' } };
    const page = await listJobs('a b');
    expect([page.trabajos.map(({ id }) => id), page.siguiente]).toEqual([[1], undefined]);
    await expect(downloadJobResult(7, 'acta.pdf')).rejects.toMatchObject({ estado: 404 });
    service.replies['GET /jobs/7/result'] = { body: {} };
    const minutes = { base64: btoa('{}'), nombre: 'acta-7.md' };
    expect(await downloadJobResult(7, 'acta.md')).toEqual(minutes);
  });
});
