import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell, type FakeComputer } from '../shell/fakeShell';
import { quitting } from './quitting';
import { registerTray } from './tray';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-tray-'));
});

afterEach(() => {
  rmSync(folder, { recursive: true });
  quitting.isQuitting = false;
});

function createTray(computer: Partial<FakeComputer> = {}) {
  const shell = createFakeShell(computer);
  const showMainWindow = vi.fn();
  registerTray(shell, { showMainWindow }).create();
  const [tray] = shell.trays;
  if (!tray) throw new Error('There is no tray icon');
  const labels = () => tray.menu.map((entry) => (entry === 'separator' ? '-' : entry.label));
  const press = (position: number) => {
    const entry = tray.menu[position];
    if (entry && entry !== 'separator') entry.click();
  };
  return { shell, tray, showMainWindow, labels, press };
}

describe('the tray', () => {
  it('shows the main window and quits', async () => {
    const { shell, tray, showMainWindow, labels, press } = createTray();
    expect([tray.tooltip, labels()]).toEqual(['Tavio', ['Mostrar Tavio', '-', 'Salir']]);
    tray.fire('click');
    tray.fire('double-click');
    press(0);
    expect(showMainWindow).toHaveBeenCalledTimes(3);
    press(2);
    expect(quitting.isQuitting).toBe(true);
    expect(shell.callsOf('app.quit')).toHaveLength(1);
  });

  it('takes the texts of the page when both are labels', async () => {
    const { shell, labels } = createTray();
    const page = shell.windows.create();
    const give = (texts: unknown) => shell.ask(page, 'poner-textos-de-la-bandeja', texts as never);
    const longest = 'x'.repeat(100);
    expect(await give({ mostrar: longest, salir: 'Quit' })).toBe(true);
    for (const mostrar of ['', '  ', `${longest}x`, 7, undefined]) {
      expect(await give({ mostrar, salir: 'Other' })).toBe(false);
    }
    for (const texts of [null, undefined, 'texts']) expect(await give(texts)).toBe(false);
    expect(labels()).toEqual([longest, '-', 'Quit']);
  });

  it.each<[FakeComputer['platform'], string[], string | undefined, boolean]>([
    ['linux', ['app/build/icon.png', 'dist/icon.png'], 'dist/icon.png', false],
    ['linux', [], undefined, false],
    [
      'darwin',
      ['app/resources/trayIconTemplate@2x.png', 'resources/trayIconTemplate.png'],
      'resources/trayIconTemplate.png',
      true,
    ],
    ['win32', ['app/resources/trayIconWindows.png'], 'app/resources/trayIconWindows.png', false],
    ['darwin', ['resources/icon.png'], 'resources/icon.png', true],
  ])('on %s finds among %j the picture %s', (platform, pictures, expected, isTemplate) => {
    for (const picture of pictures) {
      mkdirSync(dirname(join(folder, picture)), { recursive: true });
      writeFileSync(join(folder, picture), 'picture');
    }
    const paths = {
      ...createFakeShell().computer.paths,
      resources: join(folder, 'resources'),
      pages: join(folder, 'dist'),
      mainScript: join(folder, 'app/build/main.js'),
    };
    const { tray } = createTray({ platform, paths });
    expect(tray.icon).toEqual({ path: expected && join(folder, expected), isTemplate });
  });
});
