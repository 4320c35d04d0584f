import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell, type FakeShell, type FakeWindow } from '../shell/fakeShell';
import { type AccountFiles, createAccountFiles } from './files';
import { createProgressReader, registerVideoCompression } from './videoCompression';

const folder = mkdtempSync(join(tmpdir(), 'tavio-video-test-'));
const temp = join(folder, 'temp');
const resources = join(folder, 'resources');
const tall = join(folder, 'tall.mp4');

let shell: FakeShell;
let page: FakeWindow;
let files: AccountFiles;

beforeAll(() => {
  const picture = 'testsrc=size=1080x1920:rate=10:duration=2';
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', picture, '-y', tall]);
});

afterAll(() => rmSync(folder, { recursive: true }));

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  start();
});

function start(): void {
  shell = createFakeShell({ paths: { ...createFakeShell().computer.paths, temp, resources } });
  page = shell.windows.create();
  files = createAccountFiles(join(folder, 'data'));
  files.pick(tall);
  registerVideoCompression(shell, { files });
}

afterEach(() => {
  rmSync(resources, { recursive: true, force: true });
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

function temporaryFiles(): string[] {
  return existsSync(temp) ? readdirSync(join(temp, 'tavio-video')) : [];
}

it('makes a smaller video, tells how far it is, and leaves nothing once discarded', async () => {
  const answers = await Promise.all([
    shell.ask(page, 'compress-video', tall),
    shell.ask(page, 'compress-video', tall),
  ]);
  expect(temporaryFiles()).toHaveLength(2);
  for (const answer of answers) {
    if (!answer.success) throw new Error(answer.error);
    expect(sizeOfPicture(answer.filePath)).toBe('720,1280');
    expect(files.esDeLosDatosOElegida(answer.filePath)).toBe(answer.filePath);
    await shell.ask(page, 'discard-compressed-video', answer.tempName);
  }
  // The last picture begins a little before the end.
  expect(page.sentOn('compress-video-progress').at(-1)?.porcentaje).toBeGreaterThan(50);
  expect(temporaryFiles()).toEqual([]);
}, 30_000);

it('follows no link that another account has put in the place of its folder', async () => {
  const video = join(temp, 'tavio-video');
  rmSync(video, { recursive: true, force: true });
  const secret = join(folder, 'private');
  mkdirSync(secret);
  symlinkSync(secret, video);
  // It begins all the same.
  start();
  const answer = await shell.ask(page, 'compress-video', tall);
  expect(answer).toMatchObject({ success: true });
  expect(readdirSync(secret)).toEqual([]);
  rmSync(video);
  rmSync(`${video}-${process.getuid?.()}`, { recursive: true });
}, 30_000);

describe('no temporary file stays', () => {
  it('of something that is no video', async () => {
    const text = join(folder, 'text.mp4');
    writeFileSync(text, 'no video');
    files.pick(text);
    const answer = await shell.ask(page, 'compress-video', text);
    expect(answer).toMatchObject({ error: expect.stringMatching(/^ffmpeg salió con \d+$/) });
    expect(temporaryFiles()).toEqual([]);
  });

  it('of a page that closes meanwhile', async () => {
    // Writes its output, and would never end by itself.
    installProgram('for output; do :; done; echo begun > "$output"; exec sleep 1000');
    const answer = shell.ask(page, 'compress-video', tall);
    await vi.waitFor(() => expect(temporaryFiles()).toHaveLength(1));
    await page.close();
    expect(await answer).toEqual({ success: false, error: 'ffmpeg salió con SIGKILL' });
    expect(temporaryFiles()).toEqual([]);
  });
});

it('says so when there is no program, or one that cannot run', async () => {
  vi.stubEnv('PATH', '');
  const missing = await shell.ask(page, 'compress-video', tall);
  expect(missing).toEqual({ success: false, error: 'ffmpeg no disponible' });
  installProgram('', 0o600);
  const broken = await shell.ask(page, 'compress-video', tall);
  expect(broken).toMatchObject({ success: false, error: expect.stringContaining('EACCES') });
});

it('works beside that of another account of the computer', async () => {
  mkdirSync(join(temp, 'tavio-video'), { recursive: true });
  vi.spyOn(process, 'getuid').mockReturnValue(4242);
  start();
  installProgram('for output; do :; done; echo small > "$output"');
  const answer = await shell.ask(page, 'compress-video', tall);
  expect(answer).toMatchObject({ filePath: expect.stringContaining('/tavio-video-4242/') });
});

it('touches only files that the page may name', async () => {
  const notAllowed = { success: false, error: 'Path not allowed' };
  expect(await shell.ask(page, 'compress-video', '/etc/passwd')).toEqual(notAllowed);
  expect(await shell.ask(page, 'discard-compressed-video', '..')).toEqual(notAllowed);
  const answer = await shell.ask(page, 'discard-compressed-video', '../../tall.mp4');
  expect(answer).toEqual({ success: true });
  expect(existsSync(tall)).toBe(true);
});

it('reads the progress from what the program writes', () => {
  const read = createProgressReader();
  expect(read('frame=1 time=00:00:01.00')).toBeUndefined();
  for (const piece of ['  Duration: ', '00:01:02.50', ', start: 0', ' time=00:0']) {
    expect(read(piece)).toBeUndefined();
  }
  expect(read('0:06.25 speed=2x')).toBe(10);
  expect(read('time=00:00:10.00 \r time=00:00:31.25 speed=2x')).toBe(50);
  expect(read('time=N/A')).toBeUndefined();
  expect(read('time=01:00:00.0')).toBe(100);
});

function sizeOfPicture(video: string): string {
  const what = ['-show_entries', 'stream=width,height', '-of', 'csv=p=0'];
  return execFileSync('ffprobe', ['-v', 'error', ...what, video], { encoding: 'utf8' }).trim();
}

function installProgram(script: string, mode = 0o700): void {
  mkdirSync(resources);
  writeFileSync(join(resources, 'ffmpeg'), `#!/bin/sh\n${script}\n`, { mode });
}
