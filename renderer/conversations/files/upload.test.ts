import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { i18nReady } from '../../core/language';
import { markTokenRestored } from '../../core/session';
import { signInAs } from '../../core/testing';
import { fileService, type PickedFile } from './index';

/** The page's upload request, answered by the test. */
class FakeRequest {
  static sent: FakeRequest[] = [];
  upload: { onprogress?: (event: object) => void } = {};
  onload?: () => void;
  onerror?: () => void;
  status = 0;
  statusText = '';
  responseText = '';
  retryAfter: string | null = null;
  headers: Record<string, string> = {};
  form = new FormData();
  open = vi.fn();
  abort = vi.fn();
  setRequestHeader = (name: string, value: string) => {
    this.headers[name] = value;
  };
  getResponseHeader = () => this.retryAfter;
  send(form: FormData) {
    this.form = form;
    FakeRequest.sent.push(this);
  }
  answer(status: number, body: unknown, retryAfter: string | null = null) {
    const responseText = typeof body === 'string' ? body : JSON.stringify(body);
    Object.assign(this, { status, responseText, retryAfter });
    this.onload?.();
  }
}

const MEBIBYTE = 1024 * 1024;
const note: PickedFile = {
  uri: 'blob:1',
  name: 'nota.txt',
  size: 4,
  type: 'text/plain',
  file: new Blob(['Hola']),
};

beforeEach(async () => {
  vi.useFakeTimers();
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  vi.stubGlobal('XMLHttpRequest', FakeRequest);
  FakeRequest.sent = [];
  signInAs('ana');
  markTokenRestored();
  await i18nReady;
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function begin(...upload: Parameters<typeof fileService.uploadFile>) {
  const result = fileService.uploadFile(...upload);
  await vi.waitFor(() => expect(FakeRequest.sent).toHaveLength(1));
  return { result, request: FakeRequest.sent[0] as FakeRequest };
}

it('sends a file to a person or a group, and tells how far it has come', async () => {
  const onProgress = vi.fn();
  const { request, result } = await begin(note, 'document', 'bea', onProgress);
  expect(request.headers).toEqual({
    Authorization: 'Bearer token-of-ana',
    'Accept-Language': 'es',
  });
  expect(request.form.get('receiver_id')).toBe('bea');
  request.upload.onprogress?.({ lengthComputable: false, loaded: 1, total: 0 });
  request.upload.onprogress?.({ lengthComputable: true, loaded: 1, total: 3 });
  expect(onProgress.mock.calls).toEqual([[{ loaded: 1, total: 3, percentage: 33 }]]);
  request.answer(200, { file_id: 'f1', file_url: '/files/f1' });
  expect(await result).toMatchObject({ success: true, file_id: 'f1', thumbnail_url: null });

  FakeRequest.sent = [];
  const toGroup = await begin(note, 'document', '', undefined, 'g1');
  expect([...toGroup.request.form.keys()]).toEqual(['file', 'message_type', 'group_id']);
});

it.each([
  ['video', 50 * MEBIBYTE, true],
  ['video', 50 * MEBIBYTE + 1, false],
  ['audio', 11 * MEBIBYTE, false],
  ['image', 60 * MEBIBYTE, true],
])('sends a file of kind %s with %d bytes: %s', async (kind, size, isSent) => {
  const result = fileService.uploadFile({ ...note, size }, kind, 'bea');
  if (isSent) return vi.waitFor(() => expect(FakeRequest.sent).toHaveLength(1));
  expect(await result).toMatchObject({ errorCode: 'FILE_TOO_LARGE' });
  expect(await result).toMatchObject({ error: expect.stringContaining('«nota.txt»') });
  expect(FakeRequest.sent).toEqual([]);
});

describe('says why a file was refused', () => {
  it.each([
    [429, { error: 'TOO_MANY_UPLOADS', retry_after: 30 }, null, 'TOO_MANY_UPLOADS', /30 segundos/],
    [429, { error: 'TOO_MANY_UPLOADS' }, '20', 'TOO_MANY_UPLOADS', /20 segundos/],
    [429, { error: 'TOO_MANY_UPLOADS' }, null, 'TOO_MANY_UPLOADS', /60 segundos/],
    [413, { error: 'FILE_TOO_LARGE', message: 'Máximo 5 MB' }, null, 'FILE_TOO_LARGE', /^Máximo/],
    [400, { error: 'NEW_RULE', message: 'Hoy no' }, null, 'NEW_RULE', /^Hoy no$/],
    [400, {}, null, 'UPLOAD_ERROR', /^No se ha podido enviar el archivo$/],
    [413, '<html>', null, 'FILE_TOO_LARGE', /^El archivo es demasiado grande$/],
    [403, '<html>', null, 'FORBIDDEN', /^No tienes permiso/],
    [502, '<html>', null, 'SERVER_ERROR', /^Error del servidor\./],
    [200, '<html>', null, 'RESPUESTA_ILEGIBLE', /^Sin conexión/],
  ])('%d %j', async (status, body, retryAfter, errorCode, text) => {
    const { request, result } = await begin(note, 'document', 'bea');
    request.answer(status, body, retryAfter);
    const error = expect.stringMatching(text);
    expect(await result).toMatchObject({ success: false, error, errorCode });
  });
});

it('gives up an upload that stands still, however long the others take', async () => {
  const { request, result } = await begin(note, 'document', 'bea');
  await vi.advanceTimersByTimeAsync(44_000);
  request.upload.onprogress?.({ lengthComputable: false });
  await vi.advanceTimersByTimeAsync(44_000);
  expect(request.abort).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(request.abort).toHaveBeenCalledOnce();
  expect(await result).toMatchObject({ success: false, errorCode: 'TIMEOUT' });
});

it('ends an upload with the session of who began it', async () => {
  const { request, result } = await begin(note, 'document', 'bea');
  signInAs(null);
  expect(request.abort).toHaveBeenCalledOnce();
  expect(await result).toMatchObject({ success: false });
});

it('refuses a file whose content is out of reach', async () => {
  const result = await fileService.uploadFile(
    { ...note, uri: '/home/ana/nota.txt', file: undefined },
    'document',
    'bea',
  );
  expect(result).toEqual({ success: false, error: 'No se ha podido enviar el archivo' });
});
