import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createFakeShell, type FakeComputer } from '../shell/fakeShell';
import { registerAutostart, startedHidden } from './autostart';

let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'tavio-home-'));
});

afterEach(() => {
  rmSync(home, { recursive: true });
});

function start(computer: Partial<FakeComputer>, environment: Record<string, string> = {}) {
  const paths = { ...createFakeShell().computer.paths, home, executable: '/opt/tavio/tavio' };
  const shell = createFakeShell({ paths, ...computer });
  registerAutostart(shell, environment);
  const page = shell.windows.create();
  return {
    shell,
    get: () => shell.ask(page, 'autostart:get'),
    set: (on: unknown) => shell.ask(page, 'autostart:set', on as boolean),
  };
}

const on = { available: true, enabled: true, needsApproval: false };
const off = { available: true, enabled: false, needsApproval: false };

describe('on Linux', () => {
  it('is an entry in the folder of the desktop', async () => {
    const { get, set } = start({}, { XDG_CONFIG_HOME: '' });
    const entry = join(home, '.config/autostart/tavio.desktop');
    expect(await get()).toEqual(off);
    expect(await set('true')).toEqual(off);
    expect(await set(true)).toEqual(on);
    expect(readFileSync(entry, 'utf8')).toBe(
      [
        '[Desktop Entry]',
        'Type=Application',
        'Name=Tavio',
        'Exec="/opt/tavio/tavio" --hidden',
        'TryExec=/opt/tavio/tavio',
        'Terminal=false',
        'X-GNOME-Autostart-enabled=true',
        '',
      ].join('\n'),
    );
    expect([await set(false), await set(false)]).toEqual([off, off]);
    expect(existsSync(entry)).toBe(false);
  });

  it('starts the file from which an AppImage runs, whatever its name', async () => {
    const config = join(home, 'config');
    const { set } = start({}, { XDG_CONFIG_HOME: config, APPIMAGE: '/apps/100% "$x\\y\nz' });
    expect(await set(true)).toEqual(on);
    const lines = readFileSync(join(config, 'autostart/tavio.desktop'), 'utf8').split('\n');
    expect(lines[3]).toBe(String.raw`Exec="/apps/100%% \\"\\$x\\\\y\nz" --hidden`);
    expect(lines[4]).toBe(String.raw`TryExec=/apps/100% "$x\\y\nz`);
  });
});

it('is a login item on macOS and Windows, which may wait for approval', async () => {
  const { shell, get, set } = start({ platform: 'darwin' });
  expect(await set(true)).toEqual(on);
  expect(shell.callsOf('loginItem.write')).toEqual([[{ openAtLogin: true, args: ['--hidden'] }]]);
  shell.computer.loginItem = {
    openAtLogin: false,
    status: 'requires-approval',
    wasOpenedAtLogin: false,
    wasOpenedAsHidden: false,
  };
  expect(await get()).toEqual({ available: true, enabled: true, needsApproval: true });
});

it('is not offered by an application that is not installed', async () => {
  const { shell, set } = start({ isPackaged: false, platform: 'win32' });
  expect(await set(true)).toEqual({ available: false, enabled: false, needsApproval: false });
  expect(shell.callsOf('loginItem.write')).toEqual([]);
});

it.each<[Partial<FakeComputer>, boolean]>([
  [{}, false],
  [{ args: ['tavio://j/1', '--hidden'] }, true],
  [
    {
      platform: 'darwin',
      loginItem: { openAtLogin: true, wasOpenedAtLogin: true, wasOpenedAsHidden: false },
    },
    true,
  ],
])('a start like %j is hidden: %s', (computer, expected) => {
  expect(startedHidden(createFakeShell(computer))).toBe(expected);
});
