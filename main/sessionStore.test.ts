import { execFile } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { KEY_STORE_LOCKED, KEY_STORE_MISSING } from '../bridge';
import { createFakeShell } from '../shell/fakeShell';
import { registerLocalStorageWipe, registerPersistentStore } from './sessionStore';

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-store-'));
  path = join(folder, 'auth-persistent');
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

/** The application after a start, with what the disk holds. */
function start(hasKeyStore = true, userData = folder, isKeyStoreLocked = false) {
  const shell = createFakeShell({ hasKeyStore, isKeyStoreLocked });
  shell.computer.paths = { ...shell.computer.paths, userData };
  registerPersistentStore(shell);
  const page = shell.windows.create();
  return {
    computer: shell.computer,
    fire: shell.fire,
    set: (key: string, value: unknown) => shell.ask(page, 'persistent-store:set', key, value),
    get: (key: string, mayAsk?: boolean) => shell.ask(page, 'persistent-store:get', key, mayAsk),
    remove: (key: string, isSignOut?: boolean) =>
      shell.ask(page, 'persistent-store:delete', key, isSignOut),
  };
}

const onDisk = () => JSON.parse(readFileSync(path, 'utf8'));
const logged = () =>
  [console.log, console.warn, console.error]
    .flatMap((level) => vi.mocked(level).mock.calls.flat())
    .join('\n');

describe('the session store', () => {
  it('gives back after a restart what was set, and keeps it encrypted', async () => {
    const values = { token: 'SECRETO', none: null, n: 0, list: [1, { a: '' }], ['__proto__']: 1 };
    const before = start();
    for (const [key, value] of Object.entries(values)) {
      expect(await before.set(key, value)).toEqual({ success: true });
    }
    await before.set('gone', 1);
    expect(await before.remove('gone')).toEqual({ success: true });

    const after = start();
    for (const [key, data] of Object.entries(values)) {
      expect(await after.get(key)).toEqual({ success: true, data });
    }
    expect(await after.get('gone')).toEqual({ success: true });
    expect(await after.get('toString')).toEqual({ success: true });
    expect(await after.get('authState')).toEqual({ success: true, data: null });
    expect(onDisk().token).toEqual({ __tavio_cifrado: 1, dato: expect.any(String) });
    expect(readFileSync(path, 'utf8') + logged()).not.toContain('SECRETO');
  });

  it('stays readable without a key store, for the owner alone, until there is one', async () => {
    await start(false).set('token', 'SECRETO');
    expect(onDisk().token).toBe('SECRETO');
    expect(statSync(path).mode & 0o777).toBe(0o600);
    expect(logged()).toContain('El sistema no ofrece llavero');

    expect(await start(false).get('token')).toEqual({ success: true, data: 'SECRETO' });
    expect(onDisk().token).toBe('SECRETO');
    expect(await start().get('token')).toEqual({ success: true, data: 'SECRETO' });
    expect(onDisk().token).toEqual({ __tavio_cifrado: 1, dato: expect.any(String) });
    expect(await start().get('token')).toEqual({ success: true, data: 'SECRETO' });
    expect(logged()).not.toContain('SECRETO');
  });

  it('keeps a session through a start with a locked key store, and takes it up when that opens', async () => {
    await start().set('token', 'SECRETO');
    const before = readFileSync(path, 'utf8');
    const locked = { success: false, error: KEY_STORE_LOCKED };

    const store = start(true, folder, true);
    expect(await store.get('token')).toEqual(locked);
    expect(await store.get('token', true)).toEqual(locked);
    expect(await store.get('never set')).toEqual({ success: true });
    expect(readFileSync(path, 'utf8')).toBe(before);

    store.computer.opensKeyStore = true;
    expect(await store.get('token')).toEqual(locked);
    expect(await store.get('token', true)).toEqual({ success: true, data: 'SECRETO' });
  });

  it('does not take a session for lost whose key store starts after Tavio', async () => {
    await start().set('token', 'SECRETO');
    const answer = await start(false).get('token', true);
    expect(answer).toEqual({ success: false, error: KEY_STORE_MISSING });
    expect(await start().get('token')).toEqual({ success: true, data: 'SECRETO' });
  });

  it('keeps a new session in memory until the key store opens, and never writes it in the clear', async () => {
    await start().set('token', 'old');
    const before = readFileSync(path, 'utf8');
    const store = start(true, folder, true);
    await store.remove('token');
    expect(await store.get('token')).toEqual({ success: true });
    await store.set('token', 'SECRETO');
    expect(await store.get('token')).toEqual({ success: true, data: 'SECRETO' });
    expect(readFileSync(path, 'utf8')).toBe(before);
    expect(await start().get('token')).toEqual({ success: true, data: 'old' });

    store.computer.isKeyStoreLocked = false;
    store.fire('key-store-opened');
    expect(readFileSync(path, 'utf8')).not.toContain('SECRETO');
    expect(await start().get('token')).toEqual({ success: true, data: 'SECRETO' });
  });

  it('forgets a session at the sign-out, without the key store and on a full disk', async () => {
    await start().set('token', 'SECRETO');
    const locked = start(true, folder, true);
    expect(await locked.remove('token', true)).toEqual({ success: true });
    expect(await start().get('token')).toEqual({ success: true });

    const store = start();
    await store.set('token', 'SECRETO');
    await store.set('setting', 1);
    // Nothing can be written in its place.
    mkdirSync(`${path}.a-medias`);
    expect(await store.remove('token', true)).toEqual({ success: true });
    expect(await start().get('token')).toEqual({ success: true });
    rmdirSync(`${path}.a-medias`);
    await store.set('other', 2);
    expect(await start().get('setting')).toEqual({ success: true, data: 1 });
    expect(await start().get('token')).toEqual({ success: true });
  });

  it('finds no value in what another key encrypted, and takes what only looks encrypted', async () => {
    const foreign = { __tavio_cifrado: 1, dato: 'AAAA' };
    const similar = { __tavio_cifrado: 2, dato: 'AAAA' };
    writeFileSync(path, JSON.stringify({ foreign, similar }));
    const store = start();
    expect(await store.get('foreign')).toEqual({ success: true });
    expect(onDisk().foreign).toEqual(foreign);
    expect(await store.get('similar')).toEqual({ success: true, data: similar });
  });

  it('begins anew with a damaged file, without quoting it', async () => {
    writeFileSync(path, 'SECRETO {');
    const store = start();
    expect(await store.get('token')).toEqual({ success: true });
    expect(await store.set('token', 1)).toEqual({ success: true });
    expect(await start().get('token')).toEqual({ success: true, data: 1 });
    expect(logged()).not.toContain('SECRETO');
  });

  it('answers a failure and keeps what it had', async () => {
    const store = start();
    await store.set('token', 'old');
    renameSync(folder, `${folder}-away`);
    expect(await store.set('token', 'new')).toEqual({ success: false, error: expect.any(String) });
    renameSync(`${folder}-away`, folder);
    expect(await store.get('token')).toEqual({ success: true, data: 'old' });
    expect(await start().get('token')).toEqual({ success: true, data: 'old' });
  });

  it('holds the old or the new state after a kill at any moment', async () => {
    const kill = async (operation: number) => {
      const userData = join(folder, String(operation));
      mkdirSync(userData);
      await start(true, userData).set('token', 'old');
      const wasKilled = await setInAnotherProcess(userData, operation);
      const { data } = (await start(true, userData).get('token')) as { data?: unknown };
      return wasKilled ? `killed: ${data}` : `finished: ${data}`;
    };
    const outcomes = await Promise.all([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12].map(kill));
    expect(outcomes.filter((outcome) => outcome === 'killed: old').length).toBeGreaterThan(3);
    expect(new Set(outcomes)).toEqual(new Set(['killed: old', 'finished: new']));
  }, 30_000);
});

describe('the wipe of the local storage', () => {
  it('tells whether the storage is gone', async () => {
    const shell = createFakeShell();
    registerLocalStorageWipe(shell);
    const page = shell.windows.create();
    expect(await shell.ask(page, 'almacen-local:borrar-de-verdad')).toEqual({ success: true });
    expect(shell.callsOf('system.clearLocalStorage')).toHaveLength(1);

    vi.spyOn(shell.system, 'clearLocalStorage').mockRejectedValue(new Error('busy'));
    expect(await shell.ask(page, 'almacen-local:borrar-de-verdad')).toEqual({
      success: false,
      error: 'busy',
    });
  });
});

/** Whether it was killed before it came to its end. */
function setInAnotherProcess(userData: string, deadlyOperation: number): Promise<boolean> {
  const script = fileURLToPath(new URL('./sessionStore.killed.ts', import.meta.url));
  const args = ['--import', 'tsx', script, userData, String(deadlyOperation)];
  return new Promise((resolve, reject) => {
    execFile(process.execPath, args, (error) => {
      if (error && error.signal !== 'SIGKILL') reject(error);
      else resolve(error !== null);
    });
  });
}
