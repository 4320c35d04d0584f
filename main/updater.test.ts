import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { UpdateFailureReason } from '../bridge';
import { createFakeShell, type FakeShell, type FakeWindow } from '../shell/fakeShell';
import { quitting } from './quitting';
import { startUpdater } from './updater';

const SIX_HOURS_MS = 6 * 3_600_000;

let shell: FakeShell;
let page: FakeWindow;

beforeEach(() => {
  vi.useFakeTimers();
  shell = createFakeShell();
  page = shell.windows.create();
  startUpdater(shell, 'https://updates.example/releases');
});

afterEach(() => {
  vi.useRealTimers();
  quitting.isQuitting = false;
});

const fail = (reason: UpdateFailureReason) =>
  shell.fire('update-error', Object.assign(new Error(reason), { reason }));
const checks = () => shell.callsOf('updates.check').length;

it('looks for a release soon after the start and every six hours, unless one is under way', async () => {
  expect(shell.callsOf('updates.setFeed')).toEqual([['https://updates.example/releases']]);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(checks()).toBe(1);
  await vi.advanceTimersByTimeAsync(SIX_HOURS_MS);
  expect(checks()).toBe(2);
  // The network was away, and may be back in some minutes.
  fail('offline');
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(checks()).toBe(3);
  fail('unusable');
  await vi.advanceTimersByTimeAsync(SIX_HOURS_MS - 1);
  expect(checks()).toBe(3);
  shell.fire('update-downloaded', { version: '1.0.48' });
  await vi.advanceTimersByTimeAsync(2 * SIX_HOURS_MS);
  expect(checks()).toBe(3);
});

it('tells why an update failed, for words in the language of the person', () => {
  const cut = Object.assign(new Error('The download was cut off'), { reason: 'offline' });
  const full = new Error('Command failed: tar: Cannot write: No space left on device');
  for (const error of [cut, full, new Error('?')]) shell.fire('update-error', error);
  const told = page.sentOn('update-status') as { reason?: string }[];
  expect(told.map(({ reason }) => reason)).toEqual(['offline', 'disk-full', undefined]);
});

it('tells every window how far it is', () => {
  const other = shell.windows.create();
  const progress = { percent: 12.345, bytesPerSecond: 10, total: 100, transferred: 12 };
  shell.fire('update-checking');
  shell.fire('update-progress', progress);
  shell.fire('update-downloaded', { version: '1.0.48' });
  for (const window of [page, other]) {
    expect(window.sentOn('update-status')).toEqual([
      { status: 'checking' },
      { status: 'downloading', progress },
      { status: 'downloaded', info: { version: '1.0.48' } },
    ]);
  }
});

describe('a page', () => {
  it('can ask for a check and hears why it failed', async () => {
    expect(await shell.ask(page, 'updater:check')).toEqual({ success: true });
    shell.computer.release = { version: '1.0.48' };
    expect(await shell.ask(page, 'updater:check')).toEqual({
      success: true,
      data: { version: '1.0.48' },
    });
    shell.computer.release = new Error('offline');
    expect(await shell.ask(page, 'updater:check')).toEqual({ success: false, error: 'offline' });
  });

  it('can install, and an install that fails leaves the application running', async () => {
    shell.computer.installError = new Error('nothing waits');
    const failure = { success: false, error: 'nothing waits' };
    expect(await shell.ask(page, 'updater:install')).toEqual(failure);
    expect(quitting.isQuitting).toBe(false);
    expect(page.sentOn('update-status')).toEqual([{ status: 'error', error: 'nothing waits' }]);

    shell.computer.installError = null;
    expect(await shell.ask(page, 'updater:install')).toEqual({ success: true });
    expect(quitting.isQuitting).toBe(true);
    expect(shell.callsOf('updates.quitAndInstall').at(-1)).toEqual([
      { silent: false, restart: true },
    ]);
  });
});

it('leaves a store build to the store', async () => {
  const storeShell = createFakeShell({ platform: 'win32', isStoreBuild: true });
  startUpdater(storeShell, 'https://updates.example/releases');
  await vi.advanceTimersByTimeAsync(SIX_HOURS_MS);
  expect([storeShell.channels(), storeShell.calls]).toEqual([[], []]);
});
