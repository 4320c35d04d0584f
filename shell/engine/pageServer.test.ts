import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingHttpHeaders, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import type { RuntimeSettings } from '../../bridge';
import { type PageServer, type PageServerNeeds, startPageServer } from './pageServer';

const OWN = { host: 'tavio.localhost', origin: 'http://tavio.localhost' };

const settings = {
  version: '1.2.3',
  apiOrigin: 'https://api.example/"><script>',
} as RuntimeSettings;

let folder: string;
let server: PageServer;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-pages-'));
  mkdirSync(join(folder, 'pages', 'assets'), { recursive: true });
  const head = '<head><title>Tavio</title></head>';
  writeFileSync(join(folder, 'pages', 'index.html'), `<html>${head}<body>hola</body></html>`);
  writeFileSync(join(folder, 'pages', 'assets', 'ring.mp3'), '0123456789');
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  symlinkSync(join(folder, 'secret.txt'), join(folder, 'pages', 'link.txt'));
  server = await startPageServer(needs());
});

afterEach(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

function needs(changes: Partial<PageServerNeeds> = {}): PageServerNeeds {
  return {
    pages: join(folder, 'pages'),
    settings,
    pageScript: 'run()',
    beforeDocument: async () => ({}),
    documentFailed: () => {},
    isSecret: (secret) => secret === 'right',
    connectPage: (_secret, socket) => socket.send('welcome'),
    connectCapture: (streamId, socket) => socket.send(streamId),
    ...changes,
  };
}

interface Answer {
  status: number | undefined;
  headers: IncomingHttpHeaders;
  text: string;
}

/** Sends the path as it is, which a browser would tidy up before. */
function get(path: string, headers: Record<string, string> = OWN): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const sent = request({ port: server.port, path, headers }, (answer) => {
      let text = '';
      answer.on('data', (piece) => {
        text += piece;
      });
      answer.on('end', () => resolve({ status: answer.statusCode, headers: answer.headers, text }));
    });
    sent.once('error', reject);
    sent.end();
  });
}

/** The first message, or the status with which the connection was refused. */
function connect(path: string, headers: Record<string, string>, secret?: string): Promise<string> {
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}${path}`, secret, { headers });
  return new Promise((resolve) => {
    socket.once('message', (data) => {
      resolve(String(data));
      socket.close();
    });
    socket.once('unexpected-response', (_request, answer) => {
      resolve(String(answer.statusCode));
      socket.terminate();
    });
    socket.once('error', () => {});
  });
}

it('serves only what lies inside the page folder', async () => {
  const outside = [
    '/../secret.txt',
    '/%2e%2e/secret.txt',
    '/..%2fsecret.txt',
    '/assets/..%2f..%2fsecret.txt',
    `/${encodeURIComponent(join(folder, 'secret.txt'))}`,
    '/link.txt',
    '/assets',
    '/%00',
    '/%',
  ];
  for (const path of outside) {
    expect([path, (await get(path)).text]).toEqual([path, '']);
  }
  expect(await get('/assets/ring.mp3')).toMatchObject({
    status: 200,
    text: '0123456789',
    headers: { 'content-type': 'audio/mpeg' },
  });
  const part = await get('/assets/ring.mp3', { ...OWN, range: 'bytes=2-4' });
  expect(part).toMatchObject({ status: 206, text: '234' });
  expect(part.headers['content-range']).toBe('bytes 2-4/10');
});

it('writes the settings into the page and holds it until its window is ready', async () => {
  const order: string[] = [];
  let release = () => {};
  const prepared = new Promise<void>((resolve) => {
    release = resolve;
  });
  server.close();
  const beforeDocument = vi.fn(async () => {
    order.push('asked');
    await prepared;
    order.push('ready');
    return { title: 'Ana & Beto' };
  });
  server = await startPageServer(needs({ beforeDocument }));

  const answer = get('/index.html?callWindow=true&window=7').then((page) => {
    order.push('answered');
    return page;
  });
  await vi.waitFor(() => expect(beforeDocument).toHaveBeenCalledWith(7));
  release();
  const { text } = await answer;
  expect(order).toEqual(['asked', 'ready', 'answered']);
  expect(text).toContain('<title>Ana &amp; Beto</title>');
  const [, content = ''] = /<meta name="tavio-settings" content="([^"]*)">/.exec(text) ?? [];
  expect(text).not.toContain('"><script>');
  const unescaped = content
    .replaceAll('&quot;', '"')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>');
  expect(JSON.parse(unescaped)).toEqual(settings);
});

it('talks only to its own pages', async () => {
  const foreign = [
    { ...OWN, host: `127.0.0.1:${server.port}` },
    { ...OWN, host: 'attacker.example' },
    { ...OWN, origin: 'https://attacker.example' },
    { ...OWN, origin: 'null' },
  ];
  for (const headers of foreign) {
    expect((await get('/index.html', headers)).status).toBe(403);
    expect(await connect('/bridge', headers, 'right')).toBe('403');
    expect(await connect('/capture/1', headers)).toBe('403');
  }
  expect(await connect('/bridge', { host: OWN.host }, 'right')).toBe('403');
  expect(await connect('/bridge', OWN, 'wrong')).toBe('403');
  expect(await connect('/bridge', OWN)).toBe('403');
  expect(await connect('/elsewhere', OWN, 'right')).toBe('403');

  expect(await connect('/bridge', OWN, 'right')).toBe('welcome');
  expect(await connect('/capture/abc', OWN)).toBe('abc');
});

it('gives pages under development the same origin', async () => {
  const hosts: (string | undefined)[] = [];
  const development = createServer((incoming, answer) => {
    hosts.push(incoming.headers.host);
    answer.end(incoming.url === '/src/main.tsx' ? 'script' : '<head></head>');
  });
  const changes = new WebSocketServer({ server: development });
  changes.on('connection', (socket) => socket.send('changed'));
  await new Promise<void>((resolve) => development.listen(0, '127.0.0.1', resolve));
  const { port } = development.address() as AddressInfo;
  server.close();
  server = await startPageServer(needs({ developmentServer: `http://127.0.0.1:${port}` }));

  expect((await get('/src/main.tsx')).text).toBe('script');
  expect((await get('/index.html?window=1')).text).toContain('tavio-settings');
  expect(await connect('/?token=1', OWN, 'vite-hmr')).toBe('changed');
  expect(hosts).toEqual([`127.0.0.1:${port}`, `127.0.0.1:${port}`]);
  development.closeAllConnections();
  development.close();
});
