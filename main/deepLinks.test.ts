import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  createFakeShell,
  type FakeComputer,
  type FakeShell,
  type FakeWindow,
} from '../shell/fakeShell';
import { createDeepLinks, type DeepLinks } from './deepLinks';

let shell: FakeShell;
let main: FakeWindow | null;
let deepLinks: DeepLinks;
const bringMainWindowForward = vi.fn();

beforeEach(() => {
  bringMainWindowForward.mockReset();
});

function start(computer: Partial<FakeComputer> = {}): Promise<boolean> {
  shell = createFakeShell(computer);
  main = null;
  deepLinks = createDeepLinks(shell, { mainWindow: () => main, bringMainWindowForward });
  return deepLinks.claimInstance();
}

function openMain(): FakeWindow {
  main = shell.windows.create({ width: 800, height: 600, show: false });
  return main;
}

describe('a link', () => {
  it('of the start waits until the page listens, and arrives once', async () => {
    expect(await start({ args: ['--hidden', '/a/tavio://b', 'tavio://j/123456789'] })).toBe(true);
    const page = openMain();
    expect(page.sentOn('deep-link')).toEqual([]);
    shell.tell(page, 'deep-link-ready');
    shell.tell(page, 'deep-link-ready');
    expect(page.sentOn('deep-link')).toEqual(['tavio://j/123456789']);
    expect([page.isVisible(), page.isFocused()]).toEqual([true, true]);
  });

  it('that comes while the page reloads waits for it, and a newer one takes its place', async () => {
    await start();
    const page = openMain();
    shell.tell(page, 'deep-link-ready');
    deepLinks.pageIsLoading();
    shell.fire('second-instance', ['tavio://first']);
    shell.fire('second-instance', ['--flag', 'tavio://second']);
    expect(page.sentOn('deep-link')).toEqual([]);
    shell.tell(page, 'deep-link-ready');
    expect(page.sentOn('deep-link')).toEqual(['tavio://second']);
  });

  it('opens the main window again when that was lost', async () => {
    await start();
    openMain();
    main = null;
    shell.fire('second-instance', ['tavio://j/123456789']);
    expect(bringMainWindowForward).toHaveBeenCalledTimes(1);
    const page = openMain();
    shell.tell(page, 'deep-link-ready');
    expect(page.sentOn('deep-link')).toEqual(['tavio://j/123456789']);
  });

  it('comes as an event of the system on macOS', async () => {
    await start({ platform: 'darwin' });
    const page = openMain();
    shell.tell(page, 'deep-link-ready');
    shell.fire('open-url', 'tavio://j/123456789');
    expect(page.sentOn('deep-link')).toEqual(['tavio://j/123456789']);
  });
});

describe('a second start', () => {
  it('without a link only brings the main window forward', async () => {
    await start();
    const page = openMain();
    shell.tell(page, 'deep-link-ready');
    shell.fire('second-instance', ['--hidden']);
    expect(bringMainWindowForward).toHaveBeenCalledTimes(1);
    expect(page.sentOn('deep-link')).toEqual([]);
  });

  it('ends the first when the menu asks for it', async () => {
    await start();
    openMain();
    shell.fire('second-instance', ['--quit']);
    await vi.waitFor(() => expect(shell.exitCode()).toBe(0));
    expect(bringMainWindowForward).not.toHaveBeenCalled();
  });

  it('may not go on while the first runs', async () => {
    expect(await start({ holdsInstanceLock: false })).toBe(false);
  });
});

it.each<[string, Partial<FakeComputer>, unknown[][]]>([
  ['an installed application', {}, [['tavio', '/nonexistent/tavio/tavio', []]]],
  [
    'a run of the script',
    { isPackaged: false },
    [['tavio', '/nonexistent/tavio/tavio', ['/nonexistent/tavio/build/main.js']]],
  ],
  ['a run of the script on macOS', { isPackaged: false, platform: 'darwin' }, []],
])('%s becomes the handler of its links as it can', async (_name, computer, registrations) => {
  await start(computer);
  expect(shell.callsOf('app.registerScheme')).toEqual(registrations);
});
