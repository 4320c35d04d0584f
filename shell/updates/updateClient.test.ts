import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync } from 'node:crypto';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { PLATFORM, type Release, releaseFile, signRelease } from './release';
import { createUpdateClient } from './updateClient';

const owner = createKey();
const stranger = createKey();

let folder: string;
let feed: Server;
/** What the feed serves, by path. */
let files: Record<string, Buffer | string>;
let beforeQuit: () => void;
let events: string[];
let restarts: number;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-updates-'));
  layOut(join(folder, 'Tavio'), '1.0.9');
  files = {};
  events = [];
  restarts = 0;
  feed = createServer((request, response) => {
    const file = files[request.url ?? ''];
    if (file === undefined) response.writeHead(404);
    else response.setHeader('Content-Length', file.length);
    if (request.url?.includes('cut-off')) {
      response.write(file?.slice(0, 50), () => response.destroy());
    } else response.end(file);
  });
  await new Promise<void>((resolve) => feed.listen(0, '127.0.0.1', resolve));
});

afterEach(() => {
  feed.close();
  rmSync(folder, { recursive: true, force: true });
});

function startClient() {
  const client = createUpdateClient({
    program: join(folder, 'Tavio', 'tavio'),
    version: '1.0.9',
    publicKey: owner.publicKey,
    fetch,
    onBeforeQuit: (listener) => {
      beforeQuit = listener;
    },
    quit: () => beforeQuit(),
    startAgain: () => {
      restarts += 1;
    },
  });
  for (const name of ['checking', 'available', 'not-available', 'downloaded'] as const) {
    client.on(name, () => events.push(name));
  }
  client.on('error', (error) => events.push(error.message));
  client.setFeed(`http://127.0.0.1:${(feed.address() as AddressInfo).port}/releases`);
  return client;
}

/** Puts a version into the feed; `changes` come after its description was signed. */
function publish(
  version: string,
  { file = 'tavio.tar', key = owner, node = '#!/bin/sh\n', changes = {} as Partial<Release> } = {},
): void {
  const source = join(folder, 'source');
  rmSync(source, { recursive: true, force: true });
  layOut(join(source, 'Tavio'), version, node);
  const archive = execFileSync('tar', ['--create', '--directory', source, 'Tavio']);
  const sha256 = createHash('sha256').update(archive).digest('hex');
  const release = { version, platform: PLATFORM, file, size: archive.length, sha256 };
  const signed = JSON.parse(signRelease(release, key.privateKey));
  files[`/releases/${file}`] = archive;
  files[`/releases/${releaseFile(PLATFORM)}`] = JSON.stringify({
    ...signed,
    release: { ...signed.release, ...changes },
  });
}

function layOut(place: string, version: string, node = '#!/bin/sh\n'): void {
  const inside = join(place, `tavio-${version}`);
  mkdirSync(inside, { recursive: true });
  writeFileSync(join(inside, 'tavio'), version);
  writeFileSync(join(inside, 'node'), node, { mode: 0o755 });
  symlinkSync(`tavio-${version}/tavio`, join(place, 'tavio'));
}

const installed = () => readFileSync(join(folder, 'Tavio', 'tavio'), 'utf8');
const places = () => readdirSync(join(folder, 'Tavio')).sort();

function createKey() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  return {
    publicKey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    privateKey: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
  };
}

it('downloads a newer version by itself, and installs it on quitting', async () => {
  publish('1.0.10');
  const client = startClient();
  const progress: number[] = [];
  client.on('progress', ({ percent }) => progress.push(percent));
  expect(() => client.quitAndInstall({ silent: false, restart: true })).toThrow('No update waits');

  expect(await client.check()).toMatchObject({ version: '1.0.10' });
  await client.download();
  expect(events).toEqual(['checking', 'available', 'downloaded']);
  expect(progress.at(-1)).toBe(100);
  expect(installed()).toBe('1.0.9');

  beforeQuit();
  expect(installed()).toBe('1.0.10');
  expect(restarts).toBe(0);
});

it('installs and starts again when asked, and then removes the old version', async () => {
  publish('1.0.10');
  const client = startClient();
  await client.check();
  await client.download();
  client.quitAndInstall({ silent: false, restart: true });
  expect([installed(), restarts]).toEqual(['1.0.10', 1]);

  startClient();
  await expect.poll(places).toEqual(['tavio', 'tavio-1.0.10']);
});

it('leaves out what is not newer', async () => {
  publish('1.0.8');
  const client = startClient();
  await client.check();
  await expect(client.download()).rejects.toThrow('no newer version');
  expect(events).toEqual(['checking', 'not-available']);
});

it.each<[string, string, Parameters<typeof publish>[1]]>([
  ['signed by somebody else', 'no valid signature', { key: stranger }],
  ['older, under a new number', 'no valid signature', { changes: { version: '1.0.11' } }],
  ['cut off', 'cut off', { file: 'cut-off.tar' }],
  ['unable to run here', "can't run on this computer", { node: '#!/bin/sh\nexit 1\n' }],
])('keeps the installed version when the new one is %s', async (_case, reason, release) => {
  publish('1.0.10', release);
  const client = startClient();
  await client.check().catch(() => {});
  await client.download().catch(() => {});
  beforeQuit();
  expect(events.at(-1)).toContain(reason);
  expect(readlinkSync(join(folder, 'Tavio', 'tavio'))).toBe('tavio-1.0.9/tavio');
  expect(places()).toEqual(['tavio', 'tavio-1.0.9']);
});

it.each([
  ['other content', (archive: Buffer) => Buffer.from(archive).fill('x', 600, 610)],
  ['less of it', (archive: Buffer) => archive.subarray(0, 600)],
  ['more of it', (archive: Buffer) => Buffer.concat([archive, archive])],
])('refuses an archive with %s than was signed', async (_case, change) => {
  publish('1.0.10');
  files['/releases/tavio.tar'] = change(files['/releases/tavio.tar'] as Buffer);
  const client = startClient();
  await client.check();
  await expect(client.download()).rejects.toThrow('damaged');
  expect(places()).toEqual(['tavio', 'tavio-1.0.9']);
});

it('downloads again after a failure', async () => {
  const client = startClient();
  await expect(client.check()).rejects.toThrow('answers 404');
  publish('1.0.10');
  await client.check();
  await client.download();
  expect(events.slice(-3)).toEqual(['checking', 'available', 'downloaded']);
});
