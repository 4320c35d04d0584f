import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell, type FakeShell, type FakeWindow } from '../shell/fakeShell';
import { type AccountFiles, createAccountFiles } from './files';
import { type JobsService, urlDelTrabajo } from './jobsAddress';
import { registerRecordings } from './recordings';

const disk = vi.hoisted(() => ({ isFull: false }));

/** A full disk takes what fits before it refuses. */
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  const appendFileSync = (path: string, bytes: Uint8Array) => {
    fs.appendFileSync(path, disk.isFull ? bytes.subarray(0, 1) : bytes);
    if (disk.isFull) throw new Error('ENOSPC');
  };
  return { ...fs, appendFileSync };
});

let userData: string;
let shell: FakeShell;
let page: FakeWindow;
let jobs: JobsService;
let files: AccountFiles;

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'tavio-recordings-'));
  shell = createFakeShell();
  shell.computer.paths = { ...shell.computer.paths, userData };
  page = shell.windows.create();
  jobs = { protocol: 'http://', host: 'localhost:1', domain: 'tavio.example' };
  files = createAccountFiles(userData);
  files.switchAccount('ana');
  registerRecordings(shell, { files, mainWindow: () => page, jobs });
});

afterEach(() => rmSync(userData, { recursive: true }));

async function record(...chunks: string[]): Promise<string> {
  const created = await shell.ask(page, 'actas:nueva-grabacion', 1700000000000.9);
  if (!created.success) throw new Error(created.error);
  for (const chunk of chunks) {
    await shell.ask(page, 'actas:anadir-trozo', created.ruta, Buffer.from(chunk));
  }
  return created.ruta;
}

describe('a recording', () => {
  it('grows by its chunks, and is read back in ranges', async () => {
    const path = await record('one ', 'two ');
    expect(basename(path)).toBe('reunion_1700000000000.webm');
    const added = await shell.ask(page, 'actas:anadir-trozo', path, Buffer.from('three'));
    expect(added).toEqual({ success: true, bytes: 13 });

    const read = async (offset: number, length: number) => {
      const range = await shell.ask(page, 'actas:leer-rango', path, offset, length);
      return range.success ? [Buffer.from(range.bytes).toString(), range.total] : range.error;
    };
    expect(await read(4, 3)).toEqual(['two', 13]);
    expect(await read(8, 1e12)).toEqual(['three', 13]);
    expect(await read(99, 1)).toEqual(['', 13]);
    expect(await read(-1, 1)).toBe('rango inválido');
    expect(await read(0, 0)).toBe('rango inválido');
  });

  it('has no half chunk after a full disk', async () => {
    const path = await record('one ');
    disk.isFull = true;
    const answer = await shell.ask(page, 'actas:anadir-trozo', path, Buffer.from('two'));
    disk.isFull = false;
    expect(answer).toEqual({ success: false, error: 'ENOSPC' });
    await shell.ask(page, 'actas:anadir-trozo', path, Buffer.from('two'));
    expect(readFileSync(path, 'utf8')).toBe('one two');
  });

  it('takes nothing but bytes', async () => {
    const path = await record('one');
    const answer = await shell.ask(page, 'actas:anadir-trozo', path, 'two' as never);
    expect(answer).toEqual({ success: false, error: 'trozo no es binario' });
    expect(readFileSync(path, 'utf8')).toBe('one');
  });

  it('begins empty again, and is gone once deleted', async () => {
    await record('one');
    const path = await record();
    expect(await shell.ask(page, 'actas:tamano', path)).toEqual({ success: true, bytes: 0 });
    for (const _twice of [1, 2]) {
      expect(await shell.ask(page, 'actas:borrar', path)).toEqual({ success: true });
    }
    expect(existsSync(path)).toBe(false);
    expect(await shell.ask(page, 'actas:tamano', path)).toEqual({ success: true, bytes: 0 });
  });

  it('is known to be there while no database is open', async () => {
    const hasSound = (id: string) => shell.ask(page, 'actas:hay-audio', id);
    await record();
    expect(await hasSound('ana')).toEqual({ success: true, hayAudio: false });
    await record('one');
    files.switchAccount(null);
    expect(await hasSound('ana')).toEqual({ success: true, hayAudio: true });
    expect(await hasSound('bea')).toEqual({ success: true, hayAudio: false });
  });
});

describe('sending a recording', () => {
  /** Holds what it was sent, and hangs up in the middle when told so. */
  let server: Server;
  let held: Buffer;
  let seen: { method?: string; url?: string; headers: IncomingHttpHeaders }[];
  let hangUpAfterBytes: number;
  let status: number;
  let body: string | undefined;

  beforeEach(async () => {
    held = Buffer.alloc(0);
    seen = [];
    hangUpAfterBytes = Number.POSITIVE_INFINITY;
    status = 200;
    body = undefined;
    server = createServer(async (request, response) => {
      seen.push({ method: request.method, url: request.url, headers: request.headers });
      held = held.subarray(0, Number(request.headers['x-offset']));
      request.on('error', () => undefined);
      for await (const chunk of request.iterator({ destroyOnReturn: false })) {
        const room = hangUpAfterBytes - held.length;
        held = Buffer.concat([held, chunk.subarray(0, room)]);
        if (held.length >= hangUpAfterBytes) return void request.destroy();
      }
      response.writeHead(status).end(body ?? JSON.stringify({ offset: held.length }));
    });
    await once(server.listen(0, '127.0.0.1'), 'listening');
    jobs.host = `localhost:${(server.address() as AddressInfo).port}`;
  });

  afterEach(() => {
    server.closeAllConnections();
    server.close();
  });

  const send = (path: string, offset: number, length: number, { job = 7, method = 'PATCH' } = {}) =>
    shell.ask(page, 'actas:subir-trozo', path, offset, length, job, method, 'token');

  it('goes on where the service stands after the network was cut', async () => {
    const sound = 'abcdefgh'.repeat(500_000);
    const path = await record(sound);
    hangUpAfterBytes = 1_000_003;
    const cut = await send(path, 0, sound.length);
    expect(cut).toMatchObject({ success: false, seCortoLaRed: true, error: expect.any(String) });
    hangUpAfterBytes = Number.POSITIVE_INFINITY;
    const answer = await send(path, 1_000_003, sound.length, { method: 'PUT' });
    expect(answer).toEqual({ success: true, status: 200, cuerpo: { offset: sound.length } });
    expect(held.equals(Buffer.from(sound))).toBe(true);
    expect(seen.at(-1)).toEqual({
      method: 'PUT',
      url: '/api/jobs/7/upload',
      headers: {
        host: jobs.host,
        connection: 'keep-alive',
        authorization: 'Bearer token',
        'content-type': 'application/octet-stream',
        'content-length': String(sound.length - 1_000_003),
        'x-offset': '1000003',
      },
    });
  });

  it('leaves it to the page what a status means', async () => {
    const path = await record('one');
    status = 410;
    body = '{"error":"UPLOAD_EXPIRED"}';
    const expired = await send(path, 0, 3);
    expect(expired).toEqual({ success: true, status: 410, cuerpo: { error: 'UPLOAD_EXPIRED' } });
    body = '<h1>Gone</h1>';
    expect(await send(path, 0, 3)).toEqual({ success: true, status: 410, cuerpo: null });
  });

  it('sends nothing that it should not', async () => {
    const path = await record('one');
    const empty = await send(path, 3, 3);
    expect(empty).toEqual({ success: false, error: 'nada que mandar en ese rango' });
    const broken = 'token\nX-Offset: 0';
    const token = await shell.ask(page, 'actas:subir-trozo', '/etc/passwd', 0, 1, 7, 'PUT', broken);
    expect(token).toEqual({ success: false, error: 'testigo inválido' });
    expect(await send('/etc/passwd', 0, 1)).toEqual({ success: false, error: 'Path not allowed' });
    for (const request of [{ method: 'POST' }, { job: 0 }, { job: 1.5 }]) {
      expect(await send(path, 0, 3, request)).toMatchObject({ seCortoLaRed: true });
    }
    expect(seen).toEqual([]);
  });
});

describe('the address of a job', () => {
  const address = (host: string, protocol = 'https://') =>
    urlDelTrabajo({ protocol, host, domain: 'tavio.example' }, 7, 'upload');

  it.each(['tavio.example', 'API.tavio.example:8443', 'localhost:3000', '127.0.0.1'])(
    'can be at %s',
    (host) => expect(address(host)).toBe(`https://${host}/api/jobs/7/upload`),
  );

  it.each([
    'nottavio.example',
    'tavio.example.evil.example',
    'evil.example/tavio.example',
    'evil.example#.tavio.example',
    'user@tavio.example',
    '',
  ])('is never at %j', (host) => expect(() => address(host)).toThrow('no es un host'));

  it('has no other protocol than the web’s', () => {
    expect(() => address('localhost', 'ftp://')).toThrow('no es un protocolo');
  });
});

describe('the minutes of a meeting', () => {
  const save = (base64: string, name: string) =>
    shell.ask(page, 'actas:guardar-el-acta', base64, name);

  it('are saved where the person says, and nowhere else', async () => {
    expect(await save('YWN0YQ==', '../../acta.pdf')).toEqual({ success: false, canceled: true });
    expect(shell.callsOf('dialogs.save')[0]?.[1]).toMatchObject({ defaultName: 'acta.pdf' });
    const savedPath = join(userData, 'chosen.pdf');
    shell.computer.savePath = savedPath;
    expect(await save('YWN0YQ==', 'acta.pdf')).toEqual({ success: true, savedPath });
    expect(readFileSync(savedPath, 'utf8')).toBe('acta');
    expect(readdirSync(join(userData, 'actas_descargas', 'ana'))).toEqual([]);
  });

  it('are refused without a name, a text or an end', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    expect(await save('', '..')).toMatchObject({ error: 'Nombre de fichero no válido' });
    expect(await save(7 as never, 'acta.pdf')).toMatchObject({ error: 'BAD_ARGS' });
    expect(await save('a'.repeat(67_108_865), 'acta.pdf')).toMatchObject({ error: 'TOO_BIG' });
    shell.computer.savePath = new Error('No dialog');
    expect(await save('', 'acta.pdf')).toMatchObject({ error: 'Error: No dialog' });
    expect(readdirSync(join(userData, 'actas_descargas', 'ana'))).toEqual([]);
    vi.restoreAllMocks();
  });
});
