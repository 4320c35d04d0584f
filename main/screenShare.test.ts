import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell, type FakeShell, type FakeWindow } from '../shell/fakeShell';
import { installPermissionRules, registerScreenShare } from './screenShare';

const OWN_PAGE = 'http://tavio.localhost/index.html?meetingWindow=true';

let shell: FakeShell;
let page: FakeWindow;

beforeEach(() => {
  vi.useFakeTimers();
  shell = createFakeShell({
    captureSources: [
      { id: 'screen:0', name: 'Screen 1', thumbnail: 'data:image/png;base64,AA==' },
      { id: 'window:7', name: 'Notes', thumbnail: 'data:image/png;base64,AA==', appIcon: 'data:,' },
      { id: 'window:8', name: 'Minimised', thumbnail: '', appIcon: '' },
    ],
  });
  registerScreenShare(shell).answerCaptureRequests();
  installPermissionRules(shell);
  page = shell.windows.create();
});

afterEach(() => {
  vi.useRealTimers();
});

const choose = (sourceId: unknown) =>
  shell.ask(page, 'screen-share:choose', sourceId as string).then(({ success }) => success);
const capture = async (address: string | null = OWN_PAGE) =>
  (await shell.requestCapture(address))?.id ?? 'refused';

it('lists the screens and windows that can be seen', async () => {
  expect(await shell.ask(page, 'screen-share:list-sources')).toEqual([
    { id: 'screen:0', name: 'Screen 1', kind: 'screen', thumbnail: 'data:image/png;base64,AA==' },
    {
      id: 'window:7',
      name: 'Notes',
      kind: 'window',
      thumbnail: 'data:image/png;base64,AA==',
      appIcon: 'data:,',
    },
  ]);
});

describe('a capture', () => {
  it('gets the chosen source, once', async () => {
    expect(await capture()).toBe('refused');
    await choose('screen:0');
    await choose('window:7');
    expect(await choose('')).toBe(false);
    expect(await choose({ id: 'screen:0' })).toBe(false);
    expect([await capture(), await capture()]).toEqual(['window:7', 'refused']);
  });

  it('is refused when the choice is old, taken back or gone', async () => {
    await choose('screen:0');
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await capture()).toBe('screen:0');

    await choose('screen:0');
    await vi.advanceTimersByTimeAsync(30_001);
    expect(await capture()).toBe('refused');

    await choose('screen:0');
    await shell.ask(page, 'screen-share:cancel');
    expect(await capture()).toBe('refused');

    await choose('window:7');
    shell.computer.captureSources = [];
    expect(await capture()).toBe('refused');
  });

  it('is refused to a foreign page, which does not use up the choice', async () => {
    await choose('screen:0');
    expect(await capture('https://example.com/')).toBe('refused');
    expect(await capture(null)).toBe('refused');
    expect(await capture()).toBe('screen:0');
  });
});

it("grants the application's pages what it uses, and nothing else", () => {
  const granted = { request: true, check: true };
  const refused = { request: false, check: false };
  for (const permission of ['media', 'notifications', 'display-capture']) {
    expect(shell.permits(permission, OWN_PAGE)).toEqual(granted);
    expect(shell.permits(permission, 'https://example.com/')).toEqual(refused);
    expect(shell.permits(permission, null)).toEqual(refused);
  }
  expect(shell.permits('geolocation', OWN_PAGE)).toEqual(refused);
});

it('asks about the access to screens only where the system has such a thing', async () => {
  expect(await shell.ask(page, 'screen-share:access')).toBe('granted');
  const notMacos = { success: false, error: 'NOT_MACOS' };
  expect(await shell.ask(page, 'screen-share:open-settings')).toEqual(notMacos);

  shell.computer.platform = 'darwin';
  shell.computer.screenCaptureStatus = 'denied';
  expect(await shell.ask(page, 'screen-share:access')).toBe('denied');
  expect(await shell.ask(page, 'screen-share:open-settings')).toEqual({ success: true });
  expect(shell.callsOf('macos.openScreenCaptureSettings')).toHaveLength(1);
});
