// @vitest-environment happy-dom
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { messageRow } from '../../main/store/testing';
import { fileService } from '../../renderer/conversations';
import { markTokenRestored } from '../../renderer/core/session';
import { MessagesDatabase } from '../../renderer/store';
import { openStore, type TestStore } from './openStore';

const messages = MessagesDatabase.getInstance();
/**
 * Makes a new response for each call, as a body can be read only once.
 */
const fetched = vi.fn(async () => new Response('a video'));
let store: TestStore;

beforeEach(async () => {
  store = openStore();
  await store.signIn('ana');
  markTokenRestored();
  vi.stubGlobal('fetch', fetched);
  // The mock is shared by the whole file, so calls of an earlier test would spoil the count.
  fetched.mockClear();
});

afterEach(() => store.close());

const receive = (id: string) =>
  messages.insertMessage(messageRow(id, { is_local: 0, message_type: 'video', file_id: 'f1' }));
/** Each time under another name. */
const download = async (id: string) => {
  // The names differ while the file id stays "f1", so one shared copy can only come from the id.
  const answer = await fileService.downloadFile(id, 'f1', `${id}.mp4`);
  return answer.success ? answer.localPath : '';
};
const copies = () => readdirSync(join(store.userData, 'media_files', 'ana'));

it('keeps a file once for all messages that bring it, until the last of them is gone', async () => {
  const ids = Array.from({ length: 20 }, (_, index) => `m${index}`);
  // Ten messages ask at the same moment, before any copy exists; the other ten come one by one and
  // find it on the disk.
  const [together, later] = [ids.slice(0, 10), ids.slice(10)];
  for (const id of together) await receive(id);
  const paths = await Promise.all(together.map(download));
  for (const id of later) {
    await receive(id);
    paths.push(await download(id));
  }
  expect(fetched).toHaveBeenCalledOnce();
  expect(copies()).toHaveLength(1);
  expect(new Set(paths).size).toBe(1);
  for (const id of ids) {
    // Checked before each deletion: after 19 of 20 the file must still be there, and only the
    // twentieth takes it away.
    expect(existsSync(paths[0] ?? '')).toBe(true);
    expect((await messages.getMessage(id))?.file_local_path).toBe(paths[0]);
    await messages.markMessageAsDeleted(id);
  }
  expect(copies()).toEqual([]);
});

it('keeps it for the others where its message is deleted during the download', async () => {
  await receive('m1');
  await receive('m2');
  // Deletes the message while its file is still on the way, when no finished copy exists that the
  // deletion could remove.
  fetched.mockImplementationOnce(async () => {
    await messages.markMessageAsDeleted('m1');
    return new Response('a video');
  });
  // Both downloads share the one fetch, so the copy must survive for "m2" although "m1" is gone.
  const [path] = await Promise.all([download('m1'), download('m2')]);
  expect(existsSync(path)).toBe(true);
  expect((await messages.getMessage('m2'))?.file_local_path).toBe(path);
  await messages.markMessageAsDeleted('m2');
  expect(copies()).toEqual([]);

  await receive('m3');
  // This time no other message wants the file, so the finished download must not leave a copy that
  // nobody would ever delete.
  fetched.mockImplementationOnce(async () => {
    await messages.markMessageAsDeleted('m3');
    return new Response('a video');
  });
  await download('m3');
  expect(copies()).toEqual([]);
});
