import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { API_URL } from '../../core/constants';
import { markTokenRestored } from '../../core/session';
import { signInAs } from '../../core/testing';
import { fileService } from './index';

const updateMessage = vi.fn(async (_id: string, _changes: object) => ({ success: true }));
const saveMediaFile = vi.fn();
const run = vi.fn(async (_sql: string, _values: unknown[]) => ({
  success: true,
  data: { changes: 1 },
}));
const all = async () => ({ success: true, data: [] });
const requested: string[] = [];
let answer: () => Response | Promise<Response>;

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  saveMediaFile.mockResolvedValue({ success: true, filePath: '/media/f1' });
  vi.stubGlobal('desktopApi', { saveMediaFile, db: { updateMessage, run, all } });
  answer = () => new Response('Hola', { headers: { 'content-length': '4' } });
  vi.stubGlobal('fetch', async (address: string) => {
    requested.push(address.replace(API_URL, ''));
    return answer();
  });
  signInAs('ana');
  markTokenRestored();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.restoreAllMocks();
  requested.length = 0;
});

const changes = () => updateMessage.mock.calls.map(([, change]) => change);

it('keeps a file in the account’s folder, and tells how far it has come', async () => {
  const onProgress = vi.fn();
  const file = await fileService.downloadFile('m1', 'f 1', 'nota.txt', onProgress, 'g1');
  expect(file).toEqual({ success: true, localPath: '/media/f1' });
  expect(requested).toEqual(['/files/download/f%201?group_id=g1']);
  expect(onProgress).toHaveBeenCalledWith({ loaded: 4, total: 4, percentage: 100 });
  const buffer = new TextEncoder().encode('Hola');
  expect(saveMediaFile).toHaveBeenCalledWith(
    expect.objectContaining({ buffer, fileId: 'f 1', fileName: 'nota.txt', cuenta: 'ana' }),
  );
  expect(changes()).toEqual([{ file_status: 'downloading' }, { file_download_progress: 100 }]);
  expect(run.mock.calls).toEqual([[expect.any(String), ['/media/f1', 'm1', 'f 1']]]);
});

it('fetches a file once for all who ask, and anew for who asks later', async () => {
  const ask = () => fileService.downloadFile('m1', 'f1', 'a');
  const [one, other] = await Promise.all([ask(), ask()]);
  expect(one).toBe(other);
  expect(requested).toHaveLength(1);
  await ask();
  expect(requested).toHaveLength(2);
});

it('asks only the service for what a message names', async () => {
  const download = (url: string) => fileService.downloadFile('m1', 'f1', 'a', undefined, 'g1', url);
  expect(await download('https://elsewhere.org/f1')).toMatchObject({ success: false });
  expect(requested).toEqual([]);
  expect(await download('/api/files/f1')).toMatchObject({ success: true });
  expect(requested).toEqual(['/files/f1']);
  // It belongs to a meeting's chat, of which nothing is stored.
  expect(changes()).toEqual([]);
});

it.each([
  ['a refusal', () => new Response('', { status: 404 })],
  ['no answer', () => Promise.reject(new TypeError('Failed to fetch'))],
])('can be tried again after %s', async (_name, reply) => {
  answer = reply;
  const failed = { success: false, error: 'Error descargando archivo' };
  expect(await fileService.downloadFile('m1', 'f1', 'a')).toEqual(failed);
  expect(changes().at(-1)).toEqual({ file_status: 'failed' });
});

it('gives up a file of which nothing more comes', async () => {
  vi.useFakeTimers();
  const cancel = vi.fn();
  answer = () => new Response(new ReadableStream({ cancel }));
  const file = fileService.downloadFile('m1', 'f1', 'a');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await file).toMatchObject({ success: false });
  expect(cancel).toHaveBeenCalledOnce();
});

it('leaves the same message of the next account alone', async () => {
  answer = () => {
    signInAs('bea');
    return new Response('Hola');
  };
  saveMediaFile.mockResolvedValue({ success: false, error: 'ACCOUNT_CHANGED' });
  expect(await fileService.downloadFile('m1', 'f1', 'a')).toMatchObject({ success: false });
  expect(saveMediaFile).toHaveBeenCalledWith(expect.objectContaining({ cuenta: 'ana' }));
  expect(changes()).toEqual([{ file_status: 'downloading' }]);
  expect(run).not.toHaveBeenCalled();
});
