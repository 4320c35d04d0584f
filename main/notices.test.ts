import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  createFakeShell,
  type FakeComputer,
  type FakeNotice,
  type FakeShell,
  type FakeWindow,
} from '../shell/fakeShell';
import { registerBadgeAndRingtone } from './badge';
import { registerNotices } from './notices';

let shell: FakeShell;
let main: FakeWindow;
let isScreenShown: boolean;

function start(computer: Partial<FakeComputer> = {}): void {
  shell = createFakeShell(computer);
  main = shell.windows.create({ width: 800, height: 600, show: false });
  registerNotices(shell, {
    mainWindow: () => main,
    showMainWindow() {
      main.restore();
      main.show();
    },
    openLabel: () => 'Mostrar Tavio',
    isWholeScreenShown: () => isScreenShown,
  });
  registerBadgeAndRingtone(shell, { mainWindow: () => main });
}

beforeEach(() => {
  isScreenShown = false;
  start();
});

function newestNotice(): FakeNotice {
  const notice = shell.notifications.at(-1);
  if (!notice) throw new Error('No notice was made');
  return notice;
}

describe('a notice', () => {
  it('opens what it tells of when it is clicked', async () => {
    const navigateTo = { type: 'message', conversationId: 'c7' };
    const notice = { title: 'Ana', body: 'Hola', navigateTo };
    expect(await shell.ask(main, 'show-notification', notice)).toBe(true);
    expect(newestNotice().state).toBe('shown');
    expect(newestNotice().options).toMatchObject({ title: 'Ana', body: 'Hola', silent: false });

    newestNotice().fire('click');
    expect(main.sentOn('notification-click')).toEqual([navigateTo]);
    expect(main.isVisible()).toBe(true);
  });

  it('of something that waits for an answer opens a closed or minimised window', async () => {
    const notice = { title: 'Viaje', body: 'Ana ha empezado una llamada', needsWindow: true };
    await shell.ask(main, 'show-notification', { ...notice, needsWindow: false });
    expect(main.isVisible()).toBe(false);
    await shell.ask(main, 'show-notification', notice);
    expect(main.isVisible()).toBe(true);
    main.minimize();
    await shell.ask(main, 'show-notification', notice);
    expect(main.isMinimized()).toBe(false);
  });

  it('without a destination only brings the main window forward', async () => {
    await shell.ask(main, 'show-notification', { title: 'Ana', body: 'Hola' });
    newestNotice().fire('click');
    expect(main.sentOn('notification-click')).toEqual([]);
    expect(main.isVisible()).toBe(true);
  });

  it('brings the window forward that told of it, or the main one once that is gone', async () => {
    const meeting = shell.windows.create({ width: 800, height: 600, show: false });
    await shell.ask(meeting, 'show-notification', { title: 'Eva', body: 'Espera' });
    newestNotice().fire('click');
    expect([meeting.isVisible(), main.isVisible()]).toEqual([true, false]);
    await meeting.close();
    newestNotice().fire('click');
    expect(main.isVisible()).toBe(true);
  });

  it('is withdrawn at sign-out, also one that a page has made itself', async () => {
    await shell.ask(main, 'show-notification', { title: 'Ana', body: 'Hola' });
    shell.notices.create({ title: 'Cena', body: '', silent: false }).show();
    expect(await shell.ask(main, 'cerrar-los-avisos')).toEqual({ success: true });
    expect(shell.notifications.map(({ state }) => state)).toEqual(['closed', 'closed']);
  });

  it('takes the place of the one before about the same, and sounds only after a while', async () => {
    vi.useFakeTimers({ toFake: ['performance'] });
    const tell = (about: string) =>
      shell.ask(main, 'show-notification', { title: about, body: '', about });
    for (let times = 0; times < 3; times += 1) await tell('Ana');
    await tell('Ben');
    vi.advanceTimersByTime(11_000);
    await tell('Ana');
    vi.useRealTimers();
    expect(shell.notifications.map(({ state, options }) => [state, options.silent])).toEqual([
      ['closed', false],
      ['closed', true],
      ['closed', true],
      ['shown', false],
      ['shown', false],
    ]);
    // Some desktops need to know which one it follows. That of Ben stands for itself.
    const [first, second, third] = shell.notifications;
    expect(shell.notifications.map(({ options }) => options.inPlaceOf)).toEqual([
      undefined,
      first,
      second,
      undefined,
      third,
    ]);
    await shell.ask(main, 'cerrar-los-avisos', 'Ana');
    expect(shell.notifications.slice(3).map(({ state }) => state)).toEqual(['shown', 'closed']);
  });

  it('comes instead of that of another message only while that one stands there', async () => {
    const tell = (messageId: string, insteadOf?: string) =>
      shell.ask(main, 'show-notification', {
        ...{ title: 'Ana', body: messageId, silent: insteadOf !== undefined, about: 'Ana' },
        ...{ messageId, insteadOf },
      });
    for (const id of ['m1', 'm2', 'm3']) await tell(id);
    expect(await tell('m1', 'm2')).toBe(false);
    expect(await tell('m2', 'm3')).toBe(true);
    expect(await tell('m1', 'm2')).toBe(true);
    expect(newestNotice().options).toMatchObject({ body: 'm1', silent: true });
    const open = shell.notifications.filter(({ state }) => state === 'shown');
    expect(open).toEqual([newestNotice()]);
    // The person has put it away.
    newestNotice().close();
    expect(await tell('m0', 'm1')).toBe(false);
  });

  it('is refused on a desktop without notices', async () => {
    start({ hasNotices: false });
    expect(await shell.ask(main, 'show-notification', { title: 'Ana', body: '' })).toBe(false);
    expect(shell.notifications).toEqual([]);
  });
});

describe('an incoming call', () => {
  it.each([
    ['video', 'Videollamada entrante'],
    ['audio', 'Llamada entrante'],
    ['hologram', 'Llamada entrante'],
  ])('of type %s says "%s"', async (callType, title) => {
    expect(await shell.ask(main, 'show-incoming-call', { callerName: 'Ana', callType })).toBe(true);
    const { options } = newestNotice();
    expect(options).toMatchObject({ title, body: 'Ana te está llamando', silent: false });
    expect(main.isVisible()).toBe(true);
  });

  it('is told of once, though the window of a running call hears of it, too', async () => {
    const other = shell.windows.create({ width: 800, height: 600, show: true });
    await shell.ask(other, 'show-incoming-call', { callerName: 'Ana', callType: 'audio' });
    expect([shell.notifications, main.isVisible()]).toEqual([[], false]);
  });

  it('brings no chat over a shared screen, until the person presses its notice', async () => {
    isScreenShown = true;
    await shell.ask(main, 'show-notification', { title: 'Viaje', body: '', needsWindow: true });
    await shell.ask(main, 'show-incoming-call', { callerName: 'Ana', callType: 'audio' });
    expect(main.isVisible()).toBe(false);
    newestNotice().fire('click');
    expect(main.isVisible()).toBe(true);

    start({ hasNotices: false });
    await shell.ask(main, 'show-incoming-call', { callerName: 'Ana', callType: 'audio' });
    expect(main.isVisible()).toBe(true);
  });

  it('says what the page says, in its language', async () => {
    const words = { title: 'Incoming call', body: 'Ana is calling you' };
    await shell.ask(main, 'show-incoming-call', { callerName: 'Ana', callType: 'audio', ...words });
    expect(newestNotice().options).toMatchObject(words);
  });

  it('draws attention in the way of each desktop, also without notices', async () => {
    const call = { callerName: 'Ana', callType: 'audio' };
    start({ platform: 'darwin', hasNotices: false });
    expect(await shell.ask(main, 'show-incoming-call', call)).toBe(true);
    expect(main.isVisible()).toBe(true);
    expect(shell.callsOf('attention.bounceDock')).toEqual([['critical']]);

    start({ platform: 'win32' });
    await shell.ask(main, 'show-incoming-call', call);
    await shell.ask(main, 'stop-ringtone');
    expect(shell.callsOf('attention.flashTaskbar')).toEqual([
      [main, true],
      [main, false],
    ]);
  });
});

it('the badge shows a count above zero where the desktop has a place for it', async () => {
  start({ platform: 'darwin' });
  for (const count of [3, 0]) expect(await shell.ask(main, 'set-badge-count', count)).toBe(true);
  expect(shell.callsOf('attention.setDockBadge')).toEqual([['3'], ['']]);

  start({ platform: 'win32' });
  for (const count of [3, 0]) await shell.ask(main, 'set-badge-count', count);
  expect(shell.callsOf('attention.flashTaskbar')).toEqual([
    [main, true],
    [main, false],
  ]);

  start({ platform: 'linux' });
  expect(await shell.ask(main, 'set-badge-count', 3)).toBe(true);
  expect(shell.calls.filter(([name]) => name.startsWith('attention.'))).toEqual([]);
});
