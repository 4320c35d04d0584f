import { execFileSync, spawnSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  type ConversationRow,
  type GroupRow,
  KEY_STORE_LOCKED,
  type RequestChannel,
  type Requests,
} from '../../bridge';
import type { ShellWindow } from '../../shell/desktopShell';
import { createFakeShell, type FakeShell } from '../../shell/fakeShell';
import { createAccountFiles, DATA_FOLDERS } from '../files';
import { finishWipes } from './accountWipe';
import { registerDatabase } from './channels';
import { DatabaseManager } from './databaseManager';
import { asOrdinaryUser, messageRow } from './testing';

let shell: FakeShell;
let page: ShellWindow;
let userData: string;
let files: ReturnType<typeof createAccountFiles>;
let database: DatabaseManager;

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  userData = mkdtempSync(join(tmpdir(), 'tavio-database-'));
  shell = createFakeShell();
  shell.computer.paths = { ...shell.computer.paths, userData };
  page = shell.windows.create();
  files = createAccountFiles(userData);
  const { esDeLosDatos } = files;
  database = new DatabaseManager({ userData, keyStore: shell.keyStore, esDeLosDatos });
  registerDatabase(shell, { database, files, dataFolders: DATA_FOLDERS });
  expect(await ask('db-open-for-user', 'ana')).toEqual({ success: true });
});

afterEach(() => {
  database.close();
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true });
});

function ask<Channel extends RequestChannel>(
  channel: Channel,
  ...args: Parameters<Requests[Channel]>
): Promise<ReturnType<Requests[Channel]>> {
  return shell.ask(page, channel, ...args);
}

/** What the channel reads. */
async function read<Channel extends RequestChannel>(
  channel: Channel,
  ...args: Parameters<Requests[Channel]>
): Promise<unknown> {
  const answer = await ask(channel, ...args);
  expect(answer).toMatchObject({ success: true });
  return (answer as { data?: unknown }).data;
}

const insert = (id: string, fields: Parameters<typeof messageRow>[1] = {}) =>
  ask('db-insert-message', messageRow(id, fields));
const idsOf = async (conversationId: string, ...page: number[]) =>
  ((await read('db-get-messages', conversationId, ...page)) as { id: string }[]).map(
    ({ id }) => id,
  );

const chat: ConversationRow = { id: 'ana_bea', user_id: 'bea', username: 'bea' };
const IS_NEW = { success: true, wasNew: true };
const IS_KNOWN = { success: true, wasNew: false };
const DONE = { success: true };

describe('messages', () => {
  it('are new once, and replaced whole after that', async () => {
    expect(await insert('m1', { delivered: 1, metadata: '{}' })).toEqual(IS_NEW);
    expect(await insert('m1', { text: 'otra vez' })).toEqual(IS_KNOWN);
    expect(await read('db-get-message', 'm1')).toMatchObject({
      text: 'otra vez',
      delivered: 0,
      metadata: null,
      message_type: 'text',
    });
    expect(await ask('db-get-message', 'm2')).toEqual(DONE);
  });

  it('come newest first, of those at one time the later stored, a page at a time', async () => {
    for (const [id, sent_at] of Object.entries({ a: 5, b: 9, c: 5, d: 1 })) {
      await insert(id, { sent_at });
    }
    await insert('hidden', { sent_at: 7, deleted_at: 8 });
    await insert('elsewhere', { conversation_id: 'ana_carlos' });
    expect(await idsOf('ana_bea')).toEqual(['b', 'c', 'a', 'd']);
    expect(await idsOf('ana_bea', 2, 1)).toEqual(['c', 'a']);
    expect(await idsOf('ana_bea', 2, 9)).toEqual([]);

    for (let number = 0; number < 60; number++) await insert(`more ${number}`);
    expect(await idsOf('ana_bea')).toHaveLength(50);
  });

  it('stay deleted here when the service delivers them again', async () => {
    await insert('m1');
    expect(await ask('db-update-message', 'm1', { deleted_at: 77 })).toEqual(DONE);
    expect(await insert('m1', { deleted_at: null })).toEqual(IS_KNOWN);
    expect(await read('db-get-message', 'm1')).toMatchObject({ deleted_at: 77 });
    expect(await idsOf('ana_bea')).toEqual([]);
  });

  it('refuse what is no column', async () => {
    await insert('m1');
    const foreign = { text: 'x', foo: 1, 'id = 1; --': 2 };
    const failure = {
      success: false,
      error: 'Error: Columnas no válidas para messages: foo, id = 1; --',
    };
    expect(await insert('m2', foreign)).toEqual(failure);
    expect(await ask('db-update-message', 'm1', foreign)).toEqual(failure);
    expect(await ask('db-update-message', 'm1', {})).toMatchObject({ success: false });
    expect(await read('db-all', 'SELECT text FROM messages', [])).toEqual([
      { text: 'Texto de m1' },
    ]);
  });

  it('count no longer as unread once they are deleted', async () => {
    await ask('db-upsert-conversation', { ...chat, unread_count: 1 });
    const unread = async () =>
      read('db-get', 'SELECT unread_count AS unread FROM conversations', []);
    await insert('own', { is_local: 1 });
    await insert('read', { read: 1 });
    await insert('hidden', { deleted_at: 1 });
    for (const id of ['own', 'read', 'hidden', 'unknown']) await ask('db-delete-message', id);
    expect(await unread()).toEqual({ unread: 1 });
    for (const id of ['first', 'second']) {
      await insert(id);
      expect(await ask('db-delete-message', id)).toEqual(DONE);
      expect(await unread()).toEqual({ unread: 0 });
    }
  });

  it('take their files with them, when no other message names them and they are ours', async () => {
    const folder = files.carpetaDeLaCuenta('media_files');
    const inFolder = (name: string) => join(folder, name);
    const shared = inFolder('shared.jpg');
    const own = inFolder('own.jpg');
    const thumbnail = inFolder('thumbnail.jpg');
    const foreign = join(userData, 'foreign.jpg');
    for (const path of [shared, own, thumbnail, foreign]) writeFileSync(path, '');
    await insert('m1', { file_local_path: own, thumbnail_local_path: `file://${thumbnail}` });
    await insert('m2', { file_local_path: shared, translated_audio_path: foreign });
    await insert('m3', { file_local_path: `file://${shared}`, thumbnail_local_path: folder });
    const left = () => [shared, own, thumbnail, foreign].map(existsSync);

    await ask('db-delete-message', 'm1');
    await ask('db-delete-message', 'm2');
    expect(left()).toEqual([true, false, false, true]);
    expect(await ask('db-delete-message', 'm3')).toEqual(DONE);
    expect(left()).toEqual([false, false, false, true]);
    expect(existsSync(folder)).toBe(true);
  });

  it('keep no files once they are marked as deleted, though others may need them', async () => {
    const folder = files.carpetaDeLaCuenta('media_files');
    const [shared = '', own = '', late = ''] = ['a', 'b', 'c'].map((name) => join(folder, name));
    for (const path of [shared, own, late]) writeFileSync(path, '');
    const left = () => [shared, own, late].map(existsSync);
    await insert('m1', { file_local_path: shared, thumbnail_local_path: own });
    await insert('m2', { file_local_path: shared });

    await ask('db-update-message', 'm1', { read: 1 });
    expect(left()).toEqual([true, true, true]);
    await ask('db-update-message', 'm1', { deleted_at: 77 });
    expect(left()).toEqual([true, false, true]);
    // Its download ended after the deletion.
    await ask('db-update-message', 'm1', { file_local_path: late });
    expect(left()).toEqual([true, false, false]);
    const marks = { deleted_at: 77, file_local_path: null, thumbnail_local_path: null };
    expect(await read('db-get-message', 'm1')).toMatchObject(marks);

    // Nothing is left of the message itself.
    await ask('db-delete-message', 'm1');
    writeFileSync(late, '');
    await ask('db-update-message', 'm1', { file_local_path: late });
    expect(left()).toEqual([true, false, false]);
  });
});

describe('conversations', () => {
  const listed = async () => read('db-get-conversations');

  it('show their newest message', async () => {
    for (const [number, id] of ['a', 'b', 'c', 'd'].entries()) {
      await ask('db-upsert-conversation', {
        id,
        user_id: id,
        username: id,
        last_message: 'guardado',
        last_message_time: number,
      });
    }
    await insert('a1', { conversation_id: 'a', sent_at: 50, text: 'Hola', delivered: 1 });
    await insert('a2', { conversation_id: 'a', sent_at: 60, deleted_at: 61 });
    await insert('b1', { conversation_id: 'b', sent_at: 9, text: '  ', message_type: 'image' });
    await insert('b2', { conversation_id: 'b', sent_at: 8 });
    const sticker = { text: '', message_type: 'sticker' as 'image' };
    await insert('c1', { conversation_id: 'c', sent_at: 7, is_local: 1, read: 1, ...sticker });

    const marks = (is_local: number, delivered: number, read: number) => ({
      last_message_is_local: is_local,
      last_message_delivered: delivered,
      last_message_read: read,
    });
    expect(await listed()).toMatchObject([
      { id: 'd', last_message: null, last_message_time: 3, ...marks(0, 0, 0) },
      { id: 'c', last_message: '📎 Archivo', last_message_time: 7, ...marks(1, 0, 1) },
      { id: 'b', last_message: '📷 Imagen', last_message_time: 9, ...marks(0, 0, 0) },
      { id: 'a', last_message: 'Hola', last_message_time: 50, ...marks(0, 1, 0) },
    ]);
    expect(await read('db-get', 'SELECT * FROM conversations WHERE id = ?', ['a'])).toMatchObject({
      last_message: 'guardado',
    });
  });

  it('stay deleted until a newer message comes', async () => {
    const path = join(files.carpetaDeLaCuenta('media_files'), 'photo.jpg');
    writeFileSync(path, '');
    await ask('db-upsert-conversation', chat);
    await insert('m1', { sent_at: 1000, deleted_at: 5, file_local_path: path });
    await insert('m2', { sent_at: 900 });
    expect(await ask('db-delete-conversation', 'ana_bea')).toEqual(DONE);
    expect(existsSync(path)).toBe(false);

    expect(await insert('m1', { sent_at: 1000 })).toEqual(IS_KNOWN);
    expect(await ask('db-upsert-conversation', chat)).toEqual(DONE);
    expect([await idsOf('ana_bea'), await listed()]).toEqual([[], []]);

    expect(await insert('m3', { sent_at: 1001 })).toEqual(IS_NEW);
    await ask('db-upsert-conversation', chat);
    expect([await idsOf('ana_bea'), await listed()]).toMatchObject([['m3'], [chat]]);
  });

  it.each([
    ['this clock', 0],
    ['a clock two days ahead', 2],
    ['a clock in another century', 40_000],
  ])(
    'stay deleted, and lose no new message, when the newest was dated by %s',
    async (_clock, days) => {
      const inDays = (count: number) => Date.now() + count * 24 * 3_600_000;
      const newest = { sent_at: inDays(days), text: 'Hola', is_local: 0 } as const;
      await ask('db-upsert-conversation', chat);
      await insert('m1', newest);
      await ask('db-delete-conversation', 'ana_bea');
      expect(await read('db-get-message', 'm1')).toMatchObject({ text: '', conversation_id: '' });

      expect(await insert('m1', newest)).toEqual(IS_KNOWN);
      await ask('db-upsert-conversation', chat);
      expect([await idsOf('ana_bea'), await listed()]).toEqual([[], []]);
      // Whoever writes next may have a clock that is behind.
      expect(await insert('m2', { sent_at: inDays(-2) })).toEqual(IS_NEW);
      await ask('db-upsert-conversation', chat);
      expect([await idsOf('ana_bea'), await listed()]).toMatchObject([['m2'], [chat]]);
    },
  );

  it('are deleted with all they have, or not at all', async () => {
    const path = join(files.carpetaDeLaCuenta('media_files'), 'photo.jpg');
    writeFileSync(path, '');
    await ask('db-upsert-conversation', chat);
    await insert('m1', { file_local_path: path });
    database.run(
      `CREATE TRIGGER last_write BEFORE INSERT ON deleted_conversations
      BEGIN SELECT RAISE(ABORT, 'ended'); END`,
      [],
    );
    expect(await ask('db-delete-conversation', 'ana_bea')).toMatchObject({ success: false });
    expect([await idsOf('ana_bea'), await listed()]).toMatchObject([['m1'], [chat]]);
    expect(existsSync(path)).toBe(true);
  });

  it('stay deleted when they are deleted again', async () => {
    await insert('old', { sent_at: 1000 });
    await insert('older', { sent_at: 900 });
    await ask('db-delete-conversation', 'ana_bea');
    await ask('db-delete-conversation', 'ana_bea');
    expect(await insert('older', { sent_at: 900 })).toEqual(IS_KNOWN);
    expect(await idsOf('ana_bea')).toEqual([]);
  });

  it('come back with any message when they were deleted empty', async () => {
    await ask('db-delete-conversation', 'ana_bea');
    await ask('db-upsert-conversation', chat);
    expect(await listed()).toEqual([]);
    expect(await insert('m1', { sent_at: 1 })).toEqual(IS_NEW);
    await ask('db-upsert-conversation', chat);
    expect(await listed()).toMatchObject([chat]);
  });

  it('are one for each person', async () => {
    await ask('db-upsert-conversation', { ...chat, id: 'old' });
    await ask('db-upsert-conversation', chat);
    expect(await listed()).toMatchObject([{ id: 'ana_bea' }]);
  });
});

it('deletes the fetched files of a chat that has no rows, but for what was passed on', async () => {
  const folder = files.carpetaDeLaCuenta('media_files');
  for (const name of ['f1_plan.pdf', 'f2_photo.jpg', 'f10_other.pdf', '_x']) {
    writeFileSync(join(folder, name), '');
  }
  await insert('m1', { file_local_path: join(folder, 'f2_photo.jpg') });
  expect(await ask('db-delete-shared-files', ['f1', 'f2', '', '../f10'])).toEqual(DONE);
  expect(readdirSync(folder).sort()).toEqual(['_x', 'f10_other.pdf', 'f2_photo.jpg']);
});

describe('groups', () => {
  const group: GroupRow = {
    id: 'g1',
    name: 'Equipo',
    created_by: 'ana',
    created_at: 1,
    updated_at: 5,
  };
  const member = (user_id: string, role: 'admin' | 'member' = 'member') => ({
    group_id: 'g1',
    user_id,
    username: user_id,
    role,
    joined_at: 1,
  });

  it('take their chat and its files along', async () => {
    const path = join(files.carpetaDeLaCuenta('media_files'), 'photo.jpg');
    writeFileSync(path, '');
    await ask('db-insert-group', group);
    await insert('m1', { conversation_id: 'g1', file_local_path: path });
    expect(await ask('db-delete-group', 'g1')).toEqual(DONE);
    expect([existsSync(path), await idsOf('g1')]).toEqual([false, []]);
  });

  it('have members, who go with them', async () => {
    expect(await ask('db-add-group-member', member('ana'))).toEqual({
      success: false,
      error: 'SqliteError: FOREIGN KEY constraint failed',
    });
    await ask('db-insert-group', group);
    const members = [member('zoe'), member('ana', 'admin'), member('bea'), member('leo')];
    for (const each of members) expect(await ask('db-add-group-member', each)).toEqual(DONE);
    await ask('db-remove-group-member', 'g1', 'leo');
    expect(await read('db-get-group-members', 'g1')).toMatchObject([
      { user_id: 'bea' },
      { user_id: 'zoe' },
      { user_id: 'ana' },
    ]);

    await ask('db-insert-group', group);
    expect(await read('db-get-group-members', 'g1')).toEqual([]);
    await ask('db-add-group-member', member('bea'));
    await ask('db-delete-group', 'g1');
    expect(await read('db-all', 'SELECT * FROM group_members', [])).toEqual([]);
  });

  it('are listed by their last change', async () => {
    await ask('db-insert-group', group);
    await ask('db-insert-group', { ...group, id: 'g2', updated_at: 6 });
    await ask('db-update-group', 'g1', { name: 'Grupo', updated_at: 7 });
    expect(await read('db-get-groups')).toMatchObject([{ id: 'g1', name: 'Grupo' }, { id: 'g2' }]);
    expect(await read('db-get-group', 'g1')).toMatchObject({ show_member_left: 1 });
    expect(await ask('db-get-group', 'g3')).toEqual(DONE);
  });
});

describe("a page's own statement", () => {
  it('runs with its values in order', async () => {
    await insert('m1');
    const update = '  -- lo ha leído\n/* x */ UPDATE messages SET read = ? WHERE id = ?';
    expect(await read('db-run', update, [1, 'm1'])).toMatchObject({ changes: 1 });
    expect(await read('db-get', 'select read from messages', [])).toEqual({ read: 1 });
    expect(await ask('db-get', 'SELECT * FROM messages WHERE id = ?', ['m2'])).toEqual(DONE);
  });

  it.each([
    'PRAGMA key',
    'create table x (y)',
    'WITH x AS (SELECT 1) SELECT * FROM x',
    'selection',
    '/* never closed SELECT 1',
    '/* closed */ DROP TABLE messages /* */ SELECT 1',
    '-- SELECT 1',
    '',
    42 as unknown as string,
  ])('is refused when it is "%s"', async (sql) => {
    for (const channel of ['db-run', 'db-get', 'db-all'] as const) {
      expect(await ask(channel, sql, [])).toEqual({ success: false, error: 'SQL_NO_PERMITIDO' });
    }
    expect(console.error).toHaveBeenCalledWith('SQL no permitido:', String(sql).slice(0, 60));
  });

  it('is only one, and brings a list of values', async () => {
    await insert('m1');
    for (const [sql, values] of [
      ['SELECT 1; DELETE FROM messages', []],
      ['DELETE FROM messages', undefined],
      ['DELETE FROM messages WHERE id = $id', { id: 'm1' }],
    ] as [string, []][]) {
      expect(await ask('db-run', sql, values), sql).toMatchObject({ success: false });
    }
    expect(await idsOf('ana_bea')).toEqual(['m1']);
  });
});

describe('the account', () => {
  it('changes with the database, and only then what was picked is forgotten', async () => {
    const photo = '/home/ana/photo.jpg';
    files.pick(photo);
    expect(await ask('db-open-for-user', 'ana')).toEqual(DONE);
    expect(files.esDeLosDatosOElegida(photo)).toBe(photo);
    expect(files.currentAccount()).toBe('ana');

    expect(await ask('db-cerrar-la-de-esta-cuenta')).toEqual(DONE);
    expect(await ask('db-cerrar-la-de-esta-cuenta')).toEqual(DONE);
    expect(files.currentAccount()).toBe(null);
    expect(files.esDeLosDatosOElegida(photo)).toBe(null);

    mkdirSync(join(userData, 'messages-bea.db'));
    expect(await ask('db-open-for-user', 'bea')).toMatchObject({ success: false });
    expect(files.currentAccount()).toBe(null);
  });

  it('says that the disk is full also when only the file beside the database has no room', async () => {
    await ask('db-open-for-user', 'bea');
    await ask('db-cerrar-la-de-esta-cuenta');
    // This limit stops SQLite as a full disk does. The database itself is there already.
    const allowFiles = (size: string) =>
      execFileSync('prlimit', [`--pid=${process.pid}`, `--fsize=${size}:`]);
    allowFiles('1000');
    const answer = await ask('db-open-for-user', 'bea');
    allowFiles('unlimited');
    expect(answer).toEqual({ success: false, error: 'database or disk is full' });
    expect(await ask('db-open-for-user', 'bea')).toEqual(DONE);
  });

  it('begins with a key that lies open only until the key store opens', async () => {
    shell.computer.isKeyStoreLocked = true;
    expect(await ask('db-open-for-user', 'bea')).toEqual({
      success: false,
      error: KEY_STORE_LOCKED,
    });
    expect(await ask('db-open-for-user', 'bea', true)).toEqual(DONE);
    const form = () => readFileSync(join(userData, 'llave-bea.bin'), 'latin1').slice(0, 10);
    expect(form()).toBe('TAVIO-K1-A');
    shell.computer.isKeyStoreLocked = false;
    shell.fire('key-store-opened');
    expect(form()).toBe('TAVIO-K1-C');
  });

  it('is asked for by its id', async () => {
    for (const id of ['', 42 as unknown as string]) {
      for (const channel of ['db-open-for-user', 'borrar-los-ficheros-de-la-cuenta'] as const) {
        const answer = await ask(channel, id, {
          withRecordings: false,
          withDatabase: false,
        } as never);
        expect(answer).toEqual({ success: false, error: 'userId requerido' });
      }
    }
  });

  it('has no rows before it is open, which is no error', async () => {
    await ask('db-cerrar-la-de-esta-cuenta');
    const closed = { success: false, error: 'Error: Database not initialized' };
    expect(await ask('db-get-conversations')).toEqual(closed);
    expect(await insert('m1')).toEqual(closed);
    expect(await ask('db-all', 'SELECT 1', [])).toEqual(closed);
    expect(console.error).not.toHaveBeenCalled();
    expect(console.log).toHaveBeenCalledWith(
      '⏳ [DB] Error inserting message: la base aún no está abierta (todavía no hay sesión)',
    );
  });
});

describe("the wipe of an account's files", () => {
  const wipe = (id: string, { withRecordings = true, withDatabase = false } = {}) =>
    ask('borrar-los-ficheros-de-la-cuenta', id, { withRecordings, withDatabase });
  const fileOf = (folder: string, account: string) => join(userData, folder, account, 'file');

  beforeEach(() => {
    for (const folder of DATA_FOLDERS) {
      for (const account of ['ana', 'bea']) {
        mkdirSync(join(userData, folder, account), { recursive: true });
        writeFileSync(fileOf(folder, account), '');
      }
    }
  });

  it('removes that account alone, and keeps its database', async () => {
    await insert('m1');
    expect(await wipe('ana')).toEqual(DONE);
    const left = (account: string) =>
      DATA_FOLDERS.map((folder) => existsSync(fileOf(folder, account)));
    expect([left('ana'), left('bea')]).toEqual([
      [false, false, false],
      [true, true, true],
    ]);
    expect(await idsOf('ana_bea')).toEqual(['m1']);
  });

  it('leaves recordings, which exist nowhere else, to who is only signed out', async () => {
    const left = () => DATA_FOLDERS.filter((folder) => existsSync(fileOf(folder, 'ana')));
    expect(await ask('borrar-los-ficheros-de-la-cuenta', 'ana')).toEqual(DONE);
    expect(left()).toEqual(['meeting_recordings']);
    expect(await wipe('ana')).toEqual(DONE);
    expect(left()).toEqual([]);
  });

  it('can wait for what still writes, and then comes at the next start at the latest', async () => {
    const options = { withRecordings: false, withDatabase: false, isLater: true };
    const left = () => DATA_FOLDERS.filter((folder) => existsSync(fileOf(folder, 'ana')));
    expect(await ask('borrar-los-ficheros-de-la-cuenta', 'ana', options)).toEqual(DONE);
    expect(left()).toHaveLength(3);
    finishWipes(userData, DATA_FOLDERS);
    expect(left()).toEqual(['meeting_recordings']);
  });

  it('leaves nothing of an account that is gone, also what was put aside', async () => {
    await insert('m1');
    const aside = join(userData, 'bases_apartadas', 'ana', '1');
    mkdirSync(aside, { recursive: true });
    writeFileSync(join(aside, 'messages-ana.db'), '');
    for (const name of ['messages-ana-2.db', 'llave-ana2.bin'])
      writeFileSync(join(userData, name), '');
    expect(await wipe('ana', { withDatabase: true })).toEqual(DONE);
    expect(database.isReady()).toBe(false);
    const left = readdirSync(userData, { recursive: true, encoding: 'utf8' });
    expect(left.filter((name) => name.includes('ana')).sort()).toEqual([
      'llave-ana2.bin',
      'messages-ana-2.db',
    ]);
  });

  it('is finished at the next start when the process was killed, unless the account is back', async () => {
    const killed = fileURLToPath(new URL('accountWipe.killed.ts', import.meta.url));
    const left = () =>
      ['ana', 'bea'].map((account) =>
        DATA_FOLDERS.map((folder) => existsSync(fileOf(folder, account))),
      );
    const recordings = [false, false, true];
    const all = [true, true, true];
    for (const account of ['ana', 'bea']) {
      const { signal } = spawnSync(process.execPath, [
        '--import',
        'tsx',
        killed,
        userData,
        account,
        'media_files',
        'translated_audio',
      ]);
      expect(signal).toBe('SIGKILL');
    }
    expect(left()).toEqual([
      [false, true, true],
      [false, true, true],
    ]);
    await ask('db-open-for-user', 'bea');
    writeFileSync(fileOf('media_files', 'bea'), '');
    finishWipes(userData, DATA_FOLDERS);
    expect(left()).toEqual([recordings, all]);
    finishWipes(userData, DATA_FOLDERS);
    expect(readdirSync(userData).filter((name) => name.includes('ficheros'))).toEqual([]);
  });

  it('takes the database along at the next start, too, when the account is gone', async () => {
    await ask('db-cerrar-la-de-esta-cuenta');
    const killed = fileURLToPath(new URL('accountWipe.killed.ts', import.meta.url));
    const parts = ['media_files', 'base', 'bases_apartadas'];
    const args = ['--import', 'tsx', killed, userData, 'ana', ...parts];
    expect(spawnSync(process.execPath, args).signal).toBe('SIGKILL');
    expect(existsSync(database.rutaDe('ana'))).toBe(true);
    finishWipes(userData, DATA_FOLDERS);
    expect(readdirSync(userData).filter((name) => name.includes('ana'))).toEqual([]);
  });

  it('removes nothing for an id that is no plain name', async () => {
    for (const id of ['.', '..', 'ana/../bea', 'ana.']) expect(await wipe(id)).toEqual(DONE);
    expect(existsSync(fileOf('media_files', 'bea'))).toBe(true);
    expect(console.log).toHaveBeenLastCalledWith('🧹 [Sesión] Ficheros borrados:', 'ninguno');
  });

  it('tells which private files are still there', async () => {
    const folder = join(userData, 'translated_audio', 'ana');
    await asOrdinaryUser(userData, async () => {
      chmodSync(folder, 0o555);
      expect(await wipe('ana')).toEqual({
        success: false,
        error: expect.stringMatching(/^translated_audio: Error: EACCES/),
      });
      chmodSync(folder, 0o755);
    });
    const left = DATA_FOLDERS.filter((name) => existsSync(fileOf(name, 'ana')));
    expect(left).toEqual(['translated_audio']);
  });
});
