import fs, {
  chmodSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell } from '../../shell/fakeShell';
import { DatabaseManager } from './databaseManager';
import { databaseKeyFor, type KeyStore, KeyStoreShut, readDatabaseKey } from './keyFile';
import {
  addHistory,
  asOrdinaryUser,
  createOldDatabase,
  leaveAsKilled,
  messageRow,
} from './testing';

const KEY = '0123456789abcdef'.repeat(4);
const SECRET = 'Nadie más debe leer esto';

const { computer, keyStore } = createFakeShell();
let userData: string;
let manager: DatabaseManager;
let path: string;
let keyPath: string;

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  computer.hasKeyStore = true;
  userData = mkdtempSync(join(tmpdir(), 'tavio-opening-'));
  manager = new DatabaseManager({ userData, keyStore, esDeLosDatos: () => null });
  path = manager.rutaDe('ana');
  keyPath = join(userData, 'llave-ana.bin');
});

afterEach(() => {
  manager.close();
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true });
});

/** What lies in the folder, without the engine's own two files. */
const files = () => readdirSync(userData).filter((name) => !/-(wal|shm)$/.test(name));

const everythingOnDisk = () =>
  Buffer.concat(readdirSync(userData).map((name) => readFileSync(join(userData, name))));

describe('an account', () => {
  it('has a database and a key file of its own, which tell nothing', () => {
    manager.abrirPara('ana');
    manager.insertMessage(messageRow('m1', { text: SECRET, sender_username: 'Berenguela' }));
    // Once while the row lies in the log, once when it is in the main file.
    for (const state of ['open', 'closed']) {
      const bytes = everythingOnDisk();
      for (const text of [SECRET, 'Berenguela', 'SQLite format', 'CREATE TABLE', 'messages']) {
        expect(bytes.includes(text), `${text}, ${state}`).toBe(false);
      }
      manager.close();
    }
    expect(files()).toEqual(['llave-ana.bin', 'messages-ana.db']);
    expect(readFileSync(keyPath, 'latin1')).toMatch(/^TAVIO-K1-C/);
    expect(statSync(keyPath).mode & 0o777).toBe(0o600);
  });

  it('forgets where files were that a sign-out has taken, but not that they exist', () => {
    const file = { file_id: 'f1', file_status: 'downloaded' } as const;
    const note = {
      translated_audio_path: join(userData, 'translated_audio', 'n1.wav'),
      audio_translation_status: 'completed',
      translated_text: 'Hello',
    };
    manager.abrirPara('ana');
    manager.insertMessage(messageRow('m1', { ...file, file_local_path: '/kept/f1.png' }));
    manager.insertMessage(messageRow('m2', note));
    const reopen = () => {
      manager.close();
      manager.abrirPara('ana');
      return [manager.getMessage('m1'), manager.getMessage('m2')];
    };
    for (const kind of ['media_files', 'translated_audio']) {
      mkdirSync(join(userData, kind, 'ana'), { recursive: true });
    }
    expect(reopen()).toMatchObject([{ file_local_path: '/kept/f1.png' }, note]);
    rmSync(join(userData, 'media_files', 'ana'), { recursive: true });
    expect(reopen()).toMatchObject([{ ...file, file_local_path: null }, note]);
    rmSync(join(userData, 'translated_audio'), { recursive: true });
    expect(reopen()[1]).toMatchObject({
      translated_audio_path: null,
      audio_translation_status: null,
      translated_text: 'Hello',
    });
  });

  it('never sees the rows of another', () => {
    manager.abrirPara('ana');
    manager.insertMessage(messageRow('m1', { text: 'de Ana' }));
    manager.abrirPara('bea');
    expect(manager.getMessages('ana_bea')).toEqual([]);
    manager.insertMessage(messageRow('m1', { text: 'de Bea' }));
    manager.abrirPara('ana');
    expect(manager.getMessage('m1')?.text).toBe('de Ana');
  });

  it('gives its files no name that leads elsewhere', () => {
    manager.abrirPara('../a/b.c');
    manager.abrirPara('./.');
    expect(files()).toEqual([
      'llave-abc.bin',
      'llave-compartida.bin',
      'messages-.db',
      'messages-abc.db',
    ]);
  });
});

describe('a plain database of an earlier version', () => {
  let copyPath: string;

  beforeEach(() => {
    copyPath = `${path}.antes-de-cifrar`;
    const plain = createOldDatabase(join(userData, 'old'), 12);
    addHistory(plain, { messages: 500, conversations: 1 });
    plain.prepare("UPDATE messages SET text = ? WHERE id LIKE '00000007%'").run(SECRET);
    plain.prepare("DELETE FROM messages WHERE id LIKE '00000007%'").run();
    leaveAsKilled(plain, path);
  });

  /** All of it in one file, as encrypting begins. */
  function gather(): void {
    const plain = new Database(path);
    plain.pragma('journal_mode = DELETE');
    plain.close();
  }

  function expectWholeAndEncrypted(): void {
    manager.abrirPara('ana');
    expect(manager.getMessages('ana_0', 1000)).toHaveLength(499);
    manager.close();
    const bytes = everythingOnDisk();
    // The deleted row lay in a free part of its page.
    for (const text of ['Nos vemos', SECRET]) expect(bytes.includes(text), text).toBe(false);
    expect(files()).toEqual(['llave-ana.bin', 'messages-ana.db']);
  }

  it('is encrypted in its place, with what still lay in its log', () => {
    expect(everythingOnDisk().includes(SECRET)).toBe(true);
    expectWholeAndEncrypted();
  });

  it.each<[string, () => void]>([
    ['the copy was half written', () => writeFileSync(`${copyPath}.a-medias`, 'SQLite')],
    [
      'half of the pages were encrypted',
      () => {
        gather();
        copyFileSync(path, copyPath);
        const pages = readFileSync(path);
        writeFileSync(path, pages.fill(7, pages.length / 2));
        writeFileSync(`${path}-journal`, 'the pages as they were');
      },
    ],
    [
      'the copy was on its way back',
      () => {
        gather();
        copyFileSync(path, copyPath);
        writeFileSync(path, '');
        writeFileSync(`${path}.a-medias`, 'SQLite');
      },
    ],
    [
      'the database was gone and its copy there',
      () => {
        gather();
        renameSync(path, copyPath);
      },
    ],
    [
      'only the copy was left to remove',
      () => {
        manager.abrirPara('ana');
        manager.close();
        writeFileSync(copyPath, 'SQLite');
      },
    ],
  ])('survives an end of the process when %s', (_moment, leave) => {
    leave();
    expectWholeAndEncrypted();
  });

  it('is not replaced by a stump of a copy when there is no room for a new one', () => {
    gather();
    const before = readFileSync(path);
    writeFileSync(copyPath, before.subarray(0, 5000));
    // Nothing can be written in its place.
    mkdirSync(`${copyPath}.a-medias`);
    expect(() => manager.abrirPara('ana')).toThrow();
    expect(readFileSync(path).equals(before)).toBe(true);

    rmdirSync(`${copyPath}.a-medias`);
    expectWholeAndEncrypted();
  });
});

describe('with a key ring that may change', () => {
  /** What one of them encrypts, no other can read. */
  const ring = (name: string): KeyStore => ({
    ...keyStore,
    encrypt: (text) => keyStore.encrypt(name + text),
    decrypt(bytes) {
      const text = keyStore.decrypt(bytes);
      if (!text.startsWith(name)) throw new Error('Cannot decrypt');
      return text.slice(name.length);
    },
  });
  const locked = { ...keyStore, isAvailable: () => false, isLocked: () => true };
  const missing = { ...locked, isLocked: () => false };

  /** Opens Ana's database with this one, and answers the words in it. */
  function textsWith(ring: KeyStore, options?: { mayLieOpen: boolean }): unknown[] {
    manager.close();
    manager = new DatabaseManager({ userData, keyStore: ring, esDeLosDatos: () => null });
    manager.abrirPara('ana', options);
    return manager.all('SELECT text FROM messages', []).map(({ text }) => text);
  }
  const numberOfDatabase = () => manager.get('SELECT user_version FROM pragma_user_version', []);

  it('begins anew with another key ring, and finds all again with the one before', () => {
    textsWith(ring('old'));
    manager.insertMessage(messageRow('m1', { text: 'before' }));
    const number = numberOfDatabase();
    for (const shut of [locked, missing]) {
      expect(() => textsWith(shut, { mayLieOpen: true })).toThrow(KeyStoreShut);
    }
    expect(textsWith(ring('old'))).toEqual(['before']);

    expect(textsWith(ring('new'))).toEqual([]);
    expect(numberOfDatabase()).not.toEqual(number);
    manager.insertMessage(messageRow('m2', { text: 'after' }));
    expect(textsWith(ring('new'))).toEqual(['after']);
    expect(textsWith(ring('old'))).toEqual(['before']);
    expect(numberOfDatabase()).toEqual(number);
    expect(textsWith(ring('new'))).toEqual(['after']);
    expect(textsWith(ring('third'))).toEqual([]);
    expect(textsWith(ring('old'))).toEqual(['before']);
  });

  it('loses nothing when the process ends between any two moves', () => {
    const { renameSync: move } = fs;
    let movesLeft = -1;
    for (let isWhole = false; !isWhole; ) {
      movesLeft++;
      const [own, other] = [ring(`a${movesLeft}`), ring(`b${movesLeft}`)];
      textsWith(own);
      manager.insertMessage(messageRow('m1', { text: 'before' }));
      textsWith(other);
      manager.insertMessage(messageRow('m2', { text: 'after' }));
      manager.close();

      let moves = 0;
      fs.renameSync = (...paths) => {
        if (moves++ >= movesLeft) throw new Error('killed');
        move(...paths);
      };
      syncBuiltinESMExports();
      try {
        // Puts one pair aside and takes the other back.
        textsWith(own);
        isWhole = true;
      } catch (error) {
        expect(String(error)).toContain('killed');
      } finally {
        fs.renameSync = move;
        syncBuiltinESMExports();
      }
      expect(() => textsWith(locked, { mayLieOpen: true })).toThrow(KeyStoreShut);
      expect(textsWith(other)).toEqual(['after']);
      expect(textsWith(own)).toEqual(['before']);
    }
    expect(movesLeft).toBeGreaterThan(5);
  });

  it('lets a first key lie open while the person leaves the key ring shut, and no longer', () => {
    expect(() => textsWith(locked)).toThrow(KeyStoreShut);
    expect(files()).toEqual([]);
    expect(textsWith(locked, { mayLieOpen: true })).toEqual([]);
    manager.insertMessage(messageRow('m1', { text: 'kept' }));
    const key = readFileSync(keyPath, 'latin1').slice(-64);
    expect(textsWith(locked)).toEqual(['kept']);
    expect(textsWith(ring('own'))).toEqual(['kept']);
    expect(everythingOnDisk().includes(key)).toBe(false);
    expect(() => textsWith(locked)).toThrow(KeyStoreShut);
  });
});

describe('an encrypted database', () => {
  let before: Buffer;

  beforeEach(() => {
    const key = databaseKeyFor(userData, 'ana', keyStore);
    const connection = createOldDatabase(join(userData, 'old'), 19, key);
    addHistory(connection, { messages: 500, conversations: 1 });
    leaveAsKilled(connection, path);
    before = readFileSync(path);
  });

  function expectRefusal(message: string): void {
    expect(() => manager.abrirPara('ana')).toThrow(message);
    expect(manager.isReady()).toBe(false);
    expect(() => manager.getConversations()).toThrow('Database not initialized');
    expect(readFileSync(path).equals(before)).toBe(true);
  }

  function expectWhole(): void {
    manager.abrirPara('ana');
    expect(manager.getMessages('ana_0', 1000)).toHaveLength(500);
    manager.close();
  }

  it.each<[string, () => void]>([
    ['its key file is gone', () => rmSync(keyPath)],
    ['its key file is damaged', () => writeFileSync(keyPath, 'TAVIO-K1-P short')],
    ['its key is another', () => writeFileSync(keyPath, `TAVIO-K1-P${KEY}`)],
    ['its first page is damaged', () => writeFileSync(path, before.fill(0, 0, 4096))],
  ])('is put aside as it is when %s', (damage, harm) => {
    const keyFile = readFileSync(keyPath);
    harm();
    manager.abrirPara('ana');
    expect(manager.getMessages('ana_0')).toEqual([]);
    const aside = join(userData, 'bases_apartadas', 'ana', '1');
    expect(readFileSync(join(aside, 'messages-ana.db')).equals(before)).toBe(true);
    if (damage.includes('page')) return;

    // Somebody finds the key again. The newest messages lay in the log.
    manager.close();
    writeFileSync(join(aside, 'llave-ana.bin'), keyFile);
    rmSync(keyPath);
    expectWhole();
  });

  it('goes on with all that can be read when pages further in are damaged', () => {
    const recordings = join(userData, 'meeting_recordings', 'ana');
    mkdirSync(recordings, { recursive: true });
    writeFileSync(join(recordings, 'reunion_7.webm'), 'sound');
    manager.abrirPara('ana');
    manager.run("UPDATE meeting_recordings SET name = 'Plan'", []);
    manager.close();
    const damaged = readFileSync(path);
    const page = 4096 * Math.floor(damaged.length / 4096 / 2);
    writeFileSync(path, damaged.fill(0, page, page + 4096));
    manager.abrirPara('ana');

    const readable = manager.getMessages('ana_0', 1000).length;
    expect(readable).toBeGreaterThan(450);
    expect(readable).toBeLessThan(500);
    manager.insertMessage(messageRow('new', { conversation_id: 'ana_0' }));
    expect(manager.get('SELECT name FROM meeting_recordings', [])).toEqual({ name: 'Plan' });
    manager.close();

    // The process may have ended before anything was copied.
    const place = join(userData, 'bases_apartadas', 'ana');
    expect(readdirSync(place)).toEqual(['1.copiada']);
    renameSync(join(place, '1.copiada'), join(place, '1.danada'));
    for (const name of [path, keyPath]) rmSync(name);
    manager.abrirPara('ana');
    expect(manager.getMessages('ana_0', 1000)).toHaveLength(readable);
    expect(readdirSync(place)).toEqual(['1.copiada']);
  });

  it('never comes back once its rows were copied out of it, also when the next one is damaged', () => {
    const readDamaged = () => {
      manager.close();
      const whole = readFileSync(path);
      const middle = 4096 * Math.floor(whole.length / 4096 / 2);
      writeFileSync(path, whole.fill(0, middle, middle + 10 * 4096));
      manager.abrirPara('ana');
      return manager.getMessages('ana_0', 1000);
    };
    manager.abrirPara('ana');
    const [newest] = readDamaged();
    manager.updateMessage(newest?.id ?? '', { text: 'corrected since' });
    expect(readDamaged()[0]).toMatchObject({ id: newest?.id, text: 'corrected since' });
    expect(readdirSync(join(userData, 'bases_apartadas', 'ana'))).toHaveLength(2);
  });

  it('waits for its key ring', () => {
    computer.hasKeyStore = false;
    expectRefusal('Arranca con el llavero de escritorio activo');
    computer.hasKeyStore = true;
    expectWhole();
  });

  it('gives way to a copy that lies beside it when it is damaged', () => {
    writeFileSync(path, before.fill(0, 0, 4096));
    const plain = createOldDatabase(`${path}.antes-de-cifrar`, 12);
    addHistory(plain, { messages: 500, conversations: 1 });
    plain.pragma('journal_mode = DELETE');
    plain.close();
    expectWhole();
  });

  it('says so when its folder cannot be written', async () => {
    await asOrdinaryUser(userData, async () => {
      chmodSync(userData, 0o555);
      expectRefusal('unable to open database file');
      chmodSync(userData, 0o755);
      expectWhole();
    });
  });
});

describe('a key file', () => {
  const prefixed = (prefix: string, rest: Uint8Array | string) =>
    Buffer.concat([Buffer.from(prefix), Buffer.from(rest)]);

  it('is read in each of its forms', () => {
    const encrypted = keyStore.encrypt(KEY);
    for (const content of [
      prefixed('TAVIO-K1-P', KEY),
      prefixed('TAVIO-K1-C', encrypted),
      prefixed('', KEY),
      prefixed('', encrypted),
    ]) {
      expect(readDatabaseKey(content, keyStore)).toBe(KEY);
    }
  });

  it.each([
    ['plain with a line end', prefixed('TAVIO-K1-P', `${KEY}\n`), 'está corrupta'],
    ['plain in capitals', prefixed('TAVIO-K1-P', KEY.toUpperCase()), 'está corrupta'],
    ['encrypted, but no key', prefixed('TAVIO-K1-C', keyStore.encrypt('x')), 'está corrupta'],
    ['encrypted elsewhere', prefixed('TAVIO-K1-C', 'xx'), 'de otro llavero'],
    ['empty', prefixed('', ''), 'no se puede leer'],
    ['of no known form', prefixed('', 'xx'), 'no se puede leer'],
  ])('is refused when it is %s', (_form, content, message) => {
    expect(() => readDatabaseKey(content, keyStore)).toThrow(message);
  });

  it('is made without a key store, and stays as it is when there is one', () => {
    computer.hasKeyStore = false;
    manager.abrirPara('ana');
    const content = readFileSync(keyPath, 'latin1');
    expect(content).toMatch(/^TAVIO-K1-P[0-9a-f]{64}$/);
    expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('no ofrece llavero'));
    manager.close();

    computer.hasKeyStore = true;
    manager.abrirPara('ana');
    expect(readFileSync(keyPath, 'latin1')).toBe(content);
  });
});
