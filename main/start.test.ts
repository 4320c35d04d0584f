import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { members } from '../bridge';
import { createFakeShell, type FakeComputer, type FakeShell } from '../shell/fakeShell';
import { deviceName } from './deviceName';
import { quitting } from './quitting';
import { startMainProcess } from './start';

const UPDATER_CHANNELS = ['updater:check', 'updater:download', 'updater:install'];

let userData: string;

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'tavio-start-'));
  // An installed application quietens its console for good.
  vi.stubGlobal('console', { ...console });
});

afterEach(() => {
  rmSync(userData, { recursive: true });
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  quitting.isQuitting = false;
});

async function start(
  computer: Partial<FakeComputer> = {},
  prepare?: (shell: FakeShell) => void,
): Promise<FakeShell> {
  const shell = createFakeShell({
    paths: { ...createFakeShell().computer.paths, userData },
    ...computer,
  });
  prepare?.(shell);
  await startMainProcess(shell, {
    updateFeed: 'https://updates.example/releases',
    errorReportDsn: '',
    jobs: { protocol: 'https://', host: 'api.example', domain: 'example' },
    identityProvider: { authorizationEndpoint: 'https://accounts.example/authorize' },
  });
  return shell;
}

/** The start goes on by itself once windows can be created; the device's name comes at its end. */
async function startUntilOpen(computer: Partial<FakeComputer> = {}): Promise<FakeShell> {
  const shell = await start(computer);
  await vi.waitFor(() => expect(shell.channels()).toContain('aparato:nombre'));
  return shell;
}

describe('the start', () => {
  it('answers every request that a page can make', async () => {
    const shell = await startUntilOpen();
    const requests = Object.values(members)
      .flatMap((member) => ('kind' in member ? [member] : Object.values(member)))
      .filter((member) => member.kind === 'request')
      .map((member) => member.channel);
    expect(shell.channels().sort()).toEqual(requests.sort());
  });

  it('opens the main window and the tray, hidden when the person only logged in', async () => {
    const shell = await startUntilOpen({ args: ['--hidden'] });
    expect(shell.windows.all().map((window) => window.isVisible())).toEqual([false]);
    expect(shell.trays).toHaveLength(1);
    shell.fire('second-instance', []);
    expect(shell.windows.all().map((window) => window.isVisible())).toEqual([true]);
  });

  it('has the desktop ask for a locked key ring once there is a page, a hidden one too', async () => {
    let show = () => {};
    const beforeLoad = () => new Promise<void>((resolve) => (show = resolve));
    const shell = await startUntilOpen({ args: ['--hidden'], isKeyStoreLocked: true, beforeLoad });
    const questions = () => shell.callsOf('keyStore.open').filter(([mayAsk]) => mayAsk);
    expect(questions()).toEqual([]);
    show();
    await vi.waitFor(() => expect(questions()).toHaveLength(1));
  });

  it('shows itself to who presses the icon while it starts hidden', async () => {
    const shell = await start({ args: ['--hidden'] }, ({ app, fire }) => {
      app.whenReady = async () => fire('second-instance', []);
    });
    await vi.waitFor(() => {
      expect(shell.windows.all().map((window) => window.isVisible())).toEqual([true]);
    });
  });

  it('gives way to an instance that runs already', async () => {
    const shell = await start({ holdsInstanceLock: false });
    expect([shell.exitCode(), shell.windows.all(), shell.trays]).toEqual([0, [], []]);
  });

  it.each([
    ['an installed application', true, 'production', { hasTools: false, hasUpdater: true }],
    ["one on a developer's computer", true, 'development', { hasTools: false, hasUpdater: true }],
    ['a run from the sources', false, '', { hasTools: false, hasUpdater: false }],
    ['a development run', false, 'development', { hasTools: true, hasUpdater: false }],
  ])(
    '%s has the tools and the updater that it should',
    async (_name, isPackaged, mode, expected) => {
      vi.stubEnv('NODE_ENV', mode);
      const shell = await startUntilOpen({ isPackaged });
      await vi.waitFor(() => {
        const channels: string[] = shell.channels();
        const hasUpdater = UPDATER_CHANNELS.every((channel) => channels.includes(channel));
        const hasTools = shell.callsOf('window.openDevTools').length > 0;
        expect({ hasTools, hasUpdater }).toEqual(expected);
      });
    },
  );

  it('replaces the microphone only where the application is not installed', async () => {
    vi.stubEnv('TAVIO_MICRO_FALSO', '/tmp/voice.wav');
    const installed = await startUntilOpen();
    const fromSources = await startUntilOpen({ isPackaged: false });
    expect(installed.callsOf('app.setFakeMicrophone')).toEqual([]);
    expect(fromSources.callsOf('app.setFakeMicrophone')).toEqual([['/tmp/voice.wav']]);
  });

  it('on macOS asks for microphone and camera, and goes on when that fails', async () => {
    const shell = await startUntilOpen({ platform: 'darwin', mediaAccess: new Error('no answer') });
    expect(shell.callsOf('macos.askForMediaAccess').flat()).toEqual(['microphone', 'camera']);
    expect(shell.callsOf('app.removeMenu')).toEqual([]);
  });
});

describe('the running application', () => {
  it('tells every window when the computer sleeps and wakes, and only that lines are dead when it changes the network', async () => {
    const shell = await startUntilOpen();
    shell.windows.create();
    const told = () =>
      shell.windows.all().map(({ sent }) => sent.splice(0).map(({ channel }) => channel));
    shell.fire('suspend');
    shell.fire('resume');
    // The line to the page may have been down for the first one.
    const sleep = ['system-suspended', 'system-suspended', 'system-resumed'];
    expect(told()).toEqual([sleep, sleep]);
    shell.fire('network-change');
    expect(told()).toEqual([['system-resumed'], ['system-resumed']]);
  });

  it('outlives its windows, and opens a new one when the engine has ended', async () => {
    const shell = await startUntilOpen();
    for (const window of shell.windows.all()) window.crash();
    shell.fire('suspend');
    shell.fire('activate');
    expect(shell.windows.all()).toHaveLength(1);
    expect(shell.exitCode()).toBeNull();
  });

  it('keeps nothing that the windows fetched for an account once that one has left', async () => {
    const shell = await startUntilOpen();
    const [main] = shell.windows.all();
    if (!main) throw new Error('There is no main window');
    const timesEmptied = () => shell.callsOf('system.clearCache').length;
    await shell.ask(main, 'db-cerrar-la-de-esta-cuenta');
    await shell.ask(main, 'db-open-for-user', 'ana');
    await shell.ask(main, 'db-open-for-user', 'ana');
    expect(timesEmptied()).toBe(0);
    await shell.ask(main, 'db-open-for-user', 'ben');
    expect(timesEmptied()).toBe(1);
    await shell.ask(main, 'db-cerrar-la-de-esta-cuenta');
    expect(timesEmptied()).toBe(2);
  });

  it('ends when it quits, with the database closed before the windows', async () => {
    const shell = await startUntilOpen();
    const [main] = shell.windows.all();
    if (!main) throw new Error('There is no main window');
    expect(await shell.ask(main, 'db-open-for-user', 'ana')).toEqual({ success: true });
    const lastWord = new Promise((resolve) => {
      main.on('closed', () => resolve(shell.ask(main, 'db-get-conversations')));
    });
    shell.app.quit();
    expect(await lastWord).toMatchObject({ success: false });
    await vi.waitFor(() => expect(shell.exitCode()).toBe(0));
  });
});

it.each([
  [' Ana-PC.LOCAL ', 'Ana-PC'],
  ['localhost', null],
  ['LOCALHOST.local', null],
  ['.local', null],
  ['x'.repeat(61), 'x'.repeat(60)],
])('the host "%s" is called %s', (hostName, name) => {
  expect(deviceName(hostName)).toBe(name);
});
