import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createFakeShell, type FakeShell, type FakeWindow } from '../../shell/fakeShell';
import { quitting } from '../quitting';
import { registerWindowActions } from './windowActions';
import { createWindowManager, type WindowManager } from './windowManager';

let shell: FakeShell;
let windowManager: WindowManager;

beforeEach(() => {
  shell = createFakeShell();
  windowManager = createWindowManager(shell, { isDevelopment: false, onPageLoading: () => {} });
  registerWindowActions(shell);
});

afterEach(() => {
  quitting.isQuitting = false;
});

function createMain(isHidden = false): FakeWindow {
  windowManager.createMainWindow({ isHidden });
  const window = shell.windows.all().at(-1);
  if (!window) throw new Error('No window is open');
  return window;
}

const presenceOf = (window: FakeWindow) => ({
  isHidden: window.sentOn('presencia:escondida').at(-1),
  isInFront: window.sentOn('presencia:delante').at(-1),
});

describe('the main window', () => {
  it('hides instead of closing, and tells its page whether anybody sees it', async () => {
    const window = createMain();
    expect(await shell.ask(window, 'window-action', 'close')).toBe(true);
    expect([window.isDestroyed(), window.isVisible()]).toEqual([false, false]);
    expect(presenceOf(window)).toEqual({ isHidden: true, isInFront: false });

    windowManager.showMainWindow();
    expect(shell.windows.all()).toEqual([window]);
    expect([window.isVisible(), window.isFocused()]).toEqual([true, true]);
    expect(presenceOf(window)).toEqual({ isHidden: false, isInFront: true });

    window.fire('blur');
    expect(presenceOf(window)).toEqual({ isHidden: false, isInFront: false });
    window.minimize();
    expect(presenceOf(window)).toEqual({ isHidden: true, isInFront: false });
    windowManager.showMainWindow();
    expect(presenceOf(window)).toEqual({ isHidden: false, isInFront: true });
  });

  it.each([
    ['goes into a tray that comes later than Tavio', () => {}, [false, true]],
    [
      'stays where somebody has found it meanwhile',
      (window: FakeWindow) => window.fire('focus'),
      [true, true],
    ],
  ])('%s', async (_what, meanwhile, expected) => {
    shell.computer.hasTray = false;
    const window = createMain();
    await windowManager.putAway();
    meanwhile(window);
    shell.fire('tray-there');
    expect([window.isVisible(), window.isMinimized()]).toEqual(expected);
  });

  it('is minimised where there is no tray to find it in', async () => {
    shell.computer.hasTray = false;
    const window = createMain();
    await shell.ask(window, 'window-action', 'close');
    expect([window.isVisible(), window.isMinimized()]).toEqual([true, true]);
    shell.computer.hasTray = true;
    await shell.ask(window, 'window-action', 'close');
    expect(window.isVisible()).toBe(false);
  });

  it('stays for who asks for it while it is being put away', async () => {
    const window = createMain();
    const isAway = windowManager.putAway();
    windowManager.showMainWindow();
    await isAway;
    expect(window.isVisible()).toBe(true);
  });

  it('closes for good while quitting', async () => {
    const window = createMain();
    quitting.isQuitting = true;
    await window.close();
    expect([window.isDestroyed(), windowManager.mainWindow()]).toEqual([true, null]);
  });

  it('comes back visible after the engine has ended, however the application started', () => {
    createMain(true).crash();
    expect(windowManager.mainWindow()).toBeNull();
    windowManager.showMainWindow();
    expect(shell.windows.all().map((window) => window.isVisible())).toEqual([true]);
  });
});

it("a page's window actions act on its own window", async () => {
  const [main, other] = [createMain(), shell.windows.create()];
  const act = (action: string) => shell.ask(other, 'window-action', action as 'close');
  await act('maximize');
  expect(other.isMaximized()).toBe(true);
  await act('maximize');
  expect(other.isMaximized()).toBe(false);
  await act('minimize');
  expect(other.isMinimized()).toBe(true);
  expect(await act('explode')).toBe(true);
  await act('close');
  expect(await act('close')).toBe(false);
  expect([main.isMinimized(), main.isDestroyed()]).toEqual([false, false]);
});
