import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openOutside } from './openOutside';

let folder: string;
let opened: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-open-'));
  opened = join(folder, 'opened');
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** Stands in for the desktop's program that opens things. */
function installOpener(script: string): void {
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
}

it('hands over addresses and files as one argument', async () => {
  installOpener(`printf '%s|%s' "$#" "$1" > "${opened}"`);
  await openOutside.openAddress('https://tavio.example/a?x=$(id)&y=`id`;ls --help');
  expect(readFileSync(opened, 'utf8')).toBe('1|https://tavio.example/a?x=$(id)&y=`id`;ls%20--help');
  await openOutside.openAddress('mailto:ana@tavio.example --help');
  expect(readFileSync(opened, 'utf8')).toBe('1|mailto:ana@tavio.example%20--help');

  const file = join(folder, '--help $(id).txt');
  writeFileSync(file, '');
  expect(await openOutside.openPath(file)).toBe('');
  expect(readFileSync(opened, 'utf8')).toBe(`1|${file}`);
});

it('reports what could not be opened', async () => {
  installOpener('exit 4');
  await expect(openOutside.openAddress('https://tavio.example')).rejects.toThrow();
  expect(await openOutside.openPath(folder)).not.toBe('');
  installOpener('exit 0');
  await expect(openOutside.openAddress('--help')).rejects.toThrow();
  expect(await openOutside.openPath(join(folder, 'gone'))).not.toBe('');
  vi.stubEnv('PATH', join(folder, 'empty'));
  await expect(openOutside.openAddress('https://tavio.example')).rejects.toThrow('xdg-open');
});

it('does not wait for a browser that runs until the person closes it', async () => {
  installOpener(`echo $$ > "${opened}"; exec sleep 60`);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const opening = openOutside.openAddress('https://tavio.example');
  vi.advanceTimersByTime(5_000);
  await opening;
  vi.useRealTimers();
  const browser = await vi.waitUntil(() => existsSync(opened) && readFileSync(opened, 'utf8'));
  process.kill(Number(browser));
});
