import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell } from '../shell/fakeShell';
import { registerLogFile } from './logFile';

const NOW = '2026-03-01T09:05:03.042Z';
const SESSION = `\n\n========== LOG SESSION STARTED: ${NOW} ==========\n`;
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-log-'));
  path = join(folder, 'app-debug.log');
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

function start() {
  const shell = createFakeShell();
  shell.computer.paths = { ...shell.computer.paths, userData: folder };
  registerLogFile(shell);
  const page = shell.windows.create();
  const write = (message: string, args?: unknown[]) =>
    shell.tell(page, 'log-write', { level: 'warn', category: 'CHAT', message, args });
  return { shell, page, write };
}

describe('the log file', () => {
  it('gets a line for each entry, without secrets', async () => {
    const { shell, page, write } = start();
    expect(await shell.ask(page, 'log-get-path')).toBe(path);

    const error = new RangeError('no');
    error.stack = 'RangeError: no\n  at a\n  at b\n  at c';
    write('plain');
    write('empty list', []);
    write('with arguments', [{ n: 1, inner: [error] }, null]);
    write('access_token=Xabc', [{ password: 'two words', api_key: 'Xabc' }]);
    for (const entry of [null, 'text', { level: 'warn', category: 'CHAT' }]) {
      shell.tell(page, 'log-write', entry as never);
    }

    const lines = [
      'plain',
      'empty list',
      'with arguments [{"n":1,"inner":[{"name":"RangeError","message":"no","stack":"RangeError: no\\n  at a\\n  at b"}]},null]',
      'access_token=[oculto:79e5] [{"password":"[oculto:a349]","api_key":"[oculto:79e5]"}]',
    ].map((text) => `[${NOW}] [CHAT] [WARN] ${text}`);
    expect(readFileSync(path, 'utf8')).toBe(`${SESSION}${lines.join('\n')}\n`);
    expect(vi.mocked(console.log).mock.calls.slice(1)).toEqual(lines.map((line) => [line]));
  });

  it.each([
    [10 * 1024 * 1024, true],
    [10 * 1024 * 1024 - 1, false],
  ])('of %i bytes is put aside at the next start: %s', (size, isPutAside) => {
    writeFileSync(path, Buffer.alloc(size, 'x'));
    writeFileSync(`${path}.1`, 'older');
    start();
    expect(statSync(`${path}.1`).size).toBe(isPutAside ? size : 'older'.length);
    expect(statSync(path).size).toBe((isPutAside ? 0 : size) + SESSION.length);
  });

  it('goes when nobody wrote to it for more than a week', () => {
    const lastWrite = (file: string, agoMs: number) => {
      writeFileSync(file, 'old');
      utimesSync(file, new Date(), new Date(Date.now() - agoMs));
    };
    lastWrite(path, WEEK_MS);
    lastWrite(`${path}.1`, WEEK_MS + 1);
    start();
    expect(readFileSync(path, 'utf8')).toBe(`old${SESSION}`);
    expect(existsSync(`${path}.1`)).toBe(false);
  });

  it('is tried anew after it could not be opened or written', () => {
    mkdirSync(path);
    const { write } = start();
    write('lost');
    rmSync(path, { recursive: true });

    // The device of which every write fails for want of space.
    vi.setSystemTime(statSync('/dev/full').mtime);
    symlinkSync('/dev/full', path);
    write('lost too');
    rmSync(path);

    vi.setSystemTime(NOW);
    write('written');
    expect(readFileSync(path, 'utf8')).toBe(`${SESSION}[${NOW}] [CHAT] [WARN] written\n`);
  });
});
