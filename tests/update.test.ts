import { spawn } from 'node:child_process';
import { generateKeyPairSync, type KeyObject } from 'node:crypto';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { layOut } from '../scripts/package/layOut';
import { makeRelease } from '../scripts/package/makeRelease';
import { startTestService, type TestService } from '../service/testing';
import settings from '../settings.json';
import { PLATFORM, releaseFile, signRelease } from '../shell/updates';
import { findFreePort, ownFolders } from './tavio';

/** Presses at once what a person would press on the update's card, and writes down what happens. */
const PAGE_SCRIPT = `
  const { updater, autostart, log } = desktopApi;
  const note = (...words) => log.write('info', 'TEST', words.join(' '));
  updater.getVersion().then((version) => note('running', version, document.visibilityState));
  updater.onUpdateStatus(({ status, error }) => {
    note(status, error);
    if (status === 'error') setTimeout(updater.checkForUpdates, 100);
    if (status === 'downloaded') updater.installUpdate();
  });
  updater.checkForUpdates();
  autostart.set(true);
`;

const folder = mkdtempSync(join(tmpdir(), 'tavio-package-'));
const program = join(folder, 'Tavio', 'tavio');
const description = join(folder, 'releases', releaseFile(PLATFORM));
const owner = generateKeyPairSync('ed25519');
const stranger = generateKeyPairSync('ed25519');
const environment = {
  PATH: process.env.PATH,
  ...ownFolders(folder),
  TAVIO_HEADLESS: '1',
  // Also on a developer's computer it loads its own pages, and no others.
  NODE_ENV: 'development',
  DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
};

let service: TestService;

beforeAll(async () => {
  const pages = join(folder, 'pages');
  mkdirSync(pages);
  writeFileSync(join(pages, 'index.html'), '<head></head><script src="/page.js"></script>');
  writeFileSync(join(pages, 'page.js'), PAGE_SCRIPT);
  service = await startTestService({ releasesFolder: join(folder, 'releases') });
  writeFileSync(join(folder, 'service.pem'), service.certificate);
  const tavio = {
    pages,
    settings: {
      ...settings,
      updateFeed: `${service.origin}/releases`,
      updateKey: owner.publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    },
  };
  await Promise.all([
    layOut(join(folder, 'Tavio'), { ...tavio, version: '1.0.9' }),
    makeRelease({
      ...tavio,
      version: '1.0.10',
      outFolder: join(folder, 'releases'),
      compress: false,
      privateKey: toPem(stranger.privateKey),
    }),
  ]);
});

afterAll(async () => {
  await endTavio();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

it('updates an unpacked package, but never to what somebody else has signed', async () => {
  const devToolsPort = await findFreePort();
  spawn(program, {
    stdio: 'ignore',
    env: {
      ...environment,
      NODE_EXTRA_CA_CERTS: join(folder, 'service.pem'),
      TAVIO_DEVTOOLS_PORT: String(devToolsPort),
    },
  });
  await noted('running 1.0.9 visible');
  await noted('error The update has no valid signature');
  expect(readlinkSync(program)).toBe('tavio-1.0.9/tavio');
  await expect(fetch(`http://127.0.0.1:${devToolsPort}/json/version`)).rejects.toThrow();

  const { release } = JSON.parse(readFileSync(description, 'utf8'));
  writeFileSync(description, signRelease(release, toPem(owner.privateKey)));
  await noted('downloaded');
  await noted('running 1.0.10 visible');
  await noted('not-available');
  expect(readlinkSync(program)).toBe('tavio-1.0.10/tavio');
});

it('starts at login without showing its window', async () => {
  await endTavio();
  const entry = readFileSync(join(folder, 'config', 'autostart', 'tavio.desktop'), 'utf8');
  const [, command = ''] = /^Exec=(.*)$/m.exec(entry) ?? [];
  spawn('sh', ['-c', command], { stdio: 'ignore', env: environment });
  await noted('running 1.0.10 hidden');
});

/** Waits for a line of the page. */
async function noted(text: string): Promise<void> {
  const log = join(folder, 'config', 'Tavio', 'app-debug.log');
  await expect
    .poll(() => readFileSync(log, { encoding: 'utf8', flag: 'a+' }), { timeout: 60_000 })
    .toContain(`[TEST] [INFO] ${text}`);
}

/** The one that runs was started by the one before it. */
async function endTavio(): Promise<void> {
  const running = () =>
    readdirSync('/proc').filter((id) => {
      try {
        return readFileSync(`/proc/${id}/cmdline`, 'utf8').startsWith(program);
      } catch {
        return false; // no process, or one that has just ended
      }
    });
  for (const id of running()) process.kill(Number(id), 'SIGTERM');
  await vi.waitFor(() => expect(running()).toEqual([]), 10_000);
}

function toPem(key: KeyObject): string {
  return key.export({ type: 'pkcs8', format: 'pem' }).toString();
}
