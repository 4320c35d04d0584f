import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell, type FakeShell, type FakeWindow } from '../../shell/fakeShell';
import { type AccountFiles, createAccountFiles } from './accountFiles';
import { registerFiles } from './fileChannels';

const NOT_ALLOWED = { success: false, error: 'Path not allowed' };

let folder: string;
let shell: FakeShell;
let page: FakeWindow;
let files: AccountFiles;
let hasMainWindow: boolean;

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  folder = mkdtempSync(join(tmpdir(), 'tavio-files-'));
  shell = createFakeShell();
  page = shell.windows.create();
  files = createAccountFiles(join(folder, 'data'));
  files.switchAccount('ana');
  hasMainWindow = true;
  registerFiles(shell, { files, mainWindow: () => (hasMainWindow ? page : null) });
});

afterEach(() => {
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

function put(path: string, text: string): string {
  const absolute = join(folder, path);
  mkdirSync(dirname(absolute), { recursive: true });
  writeFileSync(absolute, text);
  return absolute;
}

describe('a file that the person picks', () => {
  it('can be measured and read, and nothing more', async () => {
    const path = put('home/letter.pdf', 'Dear Ana');
    shell.computer.chosenFiles = [path];
    const labels = { documents: 'Documents', allFiles: ' ' };
    const picked = await shell.ask(page, 'open-document-dialog', labels);
    expect(picked).toEqual({ success: true, filePaths: [path] });
    const [[parent, options]] = shell.callsOf('dialogs.open') as [[FakeWindow, object]];
    expect(parent).toBe(page);
    expect(options).toMatchObject({
      multiple: true,
      filters: [{ name: 'Documents' }, { name: 'Todos los archivos', extensions: ['*'] }],
    });

    expect(await shell.ask(page, 'get-file-size', path)).toEqual({ success: true, size: 8 });
    expect(await shell.ask(page, 'read-file-as-base64', path)).toEqual({
      success: true,
      data: 'RGVhciBBbmE=',
      size: 8,
    });
    expect(await shell.ask(page, 'read-media-file', path)).toEqual(NOT_ALLOWED);
    expect(await shell.ask(page, 'open-file-with-system', path)).toEqual(NOT_ALLOWED);
    const copy = { sourcePath: path, defaultFileName: 'a.pdf', etiquetas: {} };
    expect(await shell.ask(page, 'save-file-dialog', copy)).toEqual(NOT_ALLOWED);

    files.switchAccount('berta');
    expect(await shell.ask(page, 'get-file-size', path)).toEqual(NOT_ALLOWED);
  });

  it('is none when the dialog is closed, cannot open or has no window', async () => {
    const labels = { photosAndVideos: '', images: '', videos: '' };
    for (const chosen of [null, []]) {
      shell.computer.chosenFiles = chosen;
      const answer = await shell.ask(page, 'open-image-dialog', labels);
      expect(answer).toEqual({ success: false, canceled: true });
    }
    shell.computer.chosenFiles = new Error('No dialog');
    await expect(shell.ask(page, 'open-image-dialog', labels)).rejects.toThrow('No dialog');
    hasMainWindow = false;
    const answer = await shell.ask(page, 'open-image-dialog', labels);
    expect(answer).toEqual({ success: false, error: 'No main window' });
  });
});

describe('a received file', () => {
  const bytes = new Uint8Array([0, 127, 255]);

  it('comes back as it was saved, from bytes or from a list of them', async () => {
    for (const buffer of [bytes, [...bytes]]) {
      const file = { cuenta: 'ana', fileId: 'f1', fileName: '../cat.PNG', buffer };
      const saved = await shell.ask(page, 'save-media-file', file);
      const filePath = join(folder, 'data', 'media_files', 'ana', 'f1___cat.PNG');
      expect(saved).toEqual({ success: true, filePath });
      const read = await shell.ask(page, 'read-media-file', filePath);
      expect(read).toEqual({ success: true, buffer: bytes, mimeType: 'image/png' });
      expect(await shell.ask(page, 'media-file-exists', filePath)).toEqual({ exists: true });
    }
  });

  it.each([
    ['berta', 'ana'],
    [undefined, 'ana'],
    ['ana', null],
  ])('is not saved for %s while %s is signed in', async (cuenta, current) => {
    files.switchAccount(current);
    const file = { cuenta, fileId: 'f1', fileName: 'cat.png', buffer: bytes };
    const answer = await shell.ask(page, 'save-media-file', file);
    expect(answer).toEqual({ success: false, error: 'ACCOUNT_CHANGED' });
    expect(readdirSync(folder)).toEqual([]);
  });

  it('reports what keeps it from being saved', async () => {
    put('data/media_files', 'a file in the place of the folder');
    const file = { cuenta: 'ana', fileId: 'f1', fileName: 'cat.png', buffer: bytes };
    const answer = await shell.ask(page, 'save-media-file', file);
    expect(answer).toMatchObject({ success: false, error: expect.stringContaining('ENOTDIR') });
  });

  it('is saved elsewhere under its own name, in no folder of the sender’s choice', async () => {
    const sourcePath = put('data/media_files/ana/f1_cat', 'miau');
    const savedPath = join(folder, 'cat.JPG');
    const file = { sourcePath, defaultFileName: '../../.config/cat.JPG', etiquetas: {} };
    expect(await shell.ask(page, 'save-file-dialog', file)).toMatchObject({ canceled: true });
    shell.computer.savePath = savedPath;
    expect(await shell.ask(page, 'save-file-dialog', file)).toEqual({ success: true, savedPath });
    expect(readFileSync(savedPath, 'utf8')).toBe('miau');
    expect(shell.callsOf('dialogs.save')[0]?.[1]).toMatchObject({
      defaultName: 'cat.JPG',
      filters: [{ name: 'Imágenes' }, { name: 'Todos los archivos' }],
    });
  });

  it('opens in the program of its kind, when it is of a kind that only shows', async () => {
    const open = (path: string) => shell.ask(page, 'open-file-with-system', path);
    const path = put('data/media_files/ana/letter.PDF', 'Dear Ana');
    expect(await open(path)).toEqual({ success: true });
    for (const name of ['run.exe', 'drawing.svg', 'run', '.pdf', 'letter.pdf.desktop']) {
      const answer = await open(put(`data/media_files/ana/${name}`, ''));
      expect(answer).toEqual({ success: false, error: 'EXTENSION_NO_PERMITIDA' });
    }
    expect(shell.callsOf('system.openPath')).toEqual([[path]]);
    shell.computer.openPathError = 'No program';
    expect(await open(path)).toEqual({ success: false, error: 'No program' });
  });
});

it('keeps translated speech, and says how it sounds', async () => {
  const saved = await shell.ask(page, 'save-translated-audio', 'UklGRg==', 'hello world.wav');
  const filePath = saved.success ? saved.filePath : '';
  expect(filePath).toMatch(/\/translated_audio\/ana\/\d+_hello_world\.wav$/);
  const read = await shell.ask(page, 'read-audio-file', filePath);
  expect(read).toEqual({ success: true, base64: 'UklGRg==', mimeType: 'audio/wav' });
});

it('tells a file that is gone from one that is not to be read', async () => {
  const gone = join(folder, 'data', 'media_files', 'ana', 'gone.pdf');
  const notFound = { success: false, error: 'File not found', notFound: true };
  expect(await shell.ask(page, 'read-media-file', gone)).toEqual(notFound);
  expect(await shell.ask(page, 'open-file-with-system', gone)).toEqual(notFound);
  const audio = await shell.ask(page, 'read-audio-file', gone);
  expect(audio).toEqual({ success: false, error: 'File not found' });
  const copy = { sourcePath: gone, defaultFileName: 'a.pdf', etiquetas: {} };
  expect(await shell.ask(page, 'save-file-dialog', copy)).toMatchObject({ notFound: true });
  expect(await shell.ask(page, 'media-file-exists', gone)).toEqual({ exists: false });
  expect(await shell.ask(page, 'media-file-exists', '/etc/passwd')).toEqual({ exists: false });
});
