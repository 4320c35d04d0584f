import { beforeEach, describe, expect, it } from 'vitest';
import { createFakeShell, type FakeShell, type FakeWindow } from '../../shell/fakeShell';
import { registerCallWindow } from './callWindow';
import { registerInPersonWindow } from './inPersonWindow';
import { registerMeetingWindow } from './meetingWindow';

let shell: FakeShell;
let main: FakeWindow;

beforeEach(() => {
  shell = createFakeShell();
  main = shell.windows.create();
  const needs = { mainWindow: () => main };
  registerCallWindow(shell, needs);
  registerMeetingWindow(shell, needs);
  registerInPersonWindow(shell, needs);
});

const firstCall = { callSessionId: 'first', unknownField: [1, null] } as never;
const secondCall = { callSessionId: 'second' } as never;

function newestWindow(): FakeWindow {
  const window = shell.windows.all().at(-1);
  if (!window) throw new Error('No window is open');
  return window;
}

describe('the call window', () => {
  it('keeps the record that it was opened with for as long as it is open', async () => {
    expect(await shell.ask(main, 'call:open-window', firstCall)).toEqual({ success: true });
    const call = newestWindow();
    call.minimize();
    expect(await shell.ask(main, 'call:open-window', secondCall)).toEqual({
      success: true,
      alreadyOpen: true,
    });
    expect([call.isMinimized(), call.isFocused()]).toEqual([false, true]);
    expect(call.loads).toEqual([{ callWindow: 'true' }]);
    expect(await shell.ask(call, 'call:get-window-data')).toEqual(firstCall);
    expect(await shell.ask(call, 'call:is-call-window')).toBe(true);
    expect(await shell.ask(main, 'call:is-call-window')).toBe(false);

    await call.close();
    expect(await shell.ask(main, 'call:get-window-data')).toBeNull();
    expect(main.sentOn('call-window-closed')).toHaveLength(1);
  });

  it('tells a page that loads anew, after a crash, say, that it comes back', async () => {
    await shell.ask(main, 'call:open-window', firstCall);
    const call = newestWindow();
    const read = () => shell.ask(call, 'call:get-window-data');
    // In development each page reads twice.
    expect([await read(), await read()]).toEqual([firstCall, firstCall]);
    call.reload();
    expect(await read()).toEqual({ ...(firstCall as object), isReturn: true });
    await call.close();
    await shell.ask(main, 'call:open-window', secondCall);
    expect(await shell.ask(newestWindow(), 'call:get-window-data')).toEqual(secondCall);
  });

  it('has closed, and the main window knows it, before a close request is answered', async () => {
    await shell.ask(main, 'call:open-window', firstCall);
    const call = newestWindow();
    expect(await shell.ask(main, 'call:close-window')).toEqual({ success: true });
    expect(call.isDestroyed()).toBe(true);
    expect(main.sentOn('call-window-closed')).toHaveLength(1);
  });

  it('loses nothing to the late end of the one before', async () => {
    let finishClosing = () => {};
    shell.computer.beforeClose = () =>
      new Promise((resolve) => {
        finishClosing = resolve;
      });
    await shell.ask(main, 'call:open-window', firstCall);
    const closing = newestWindow().close();

    expect(await shell.ask(main, 'call:open-window', secondCall)).toEqual({ success: true });
    finishClosing();
    await closing;

    const successor = newestWindow();
    expect(await shell.ask(successor, 'call:is-call-window')).toBe(true);
    expect(await shell.ask(successor, 'call:get-window-data')).toEqual(secondCall);
    expect(main.sentOn('call-window-closed')).toEqual([]);
  });

  it('frees its place when the engine ends', async () => {
    await shell.ask(main, 'call:open-window', firstCall);
    newestWindow().crash();
    expect(await shell.ask(main, 'call:get-window-data')).toBeNull();
    expect(await shell.ask(main, 'call:open-window', secondCall)).toEqual({ success: true });
  });
});

it('a meeting window can be found and brought to the front', async () => {
  expect(await shell.ask(main, 'meeting:has-window')).toBe(false);
  expect(await shell.ask(main, 'meeting:focus-window')).toEqual({ success: false });

  await shell.ask(main, 'meeting:open-window', { meetingId: 'm1' });
  const meeting = newestWindow();
  expect(await shell.ask(main, 'meeting:has-window')).toBe(true);
  expect(await shell.ask(main, 'meeting:focus-window')).toEqual({ success: true });
  expect(meeting.isFocused()).toBe(true);
  expect(await shell.ask(meeting, 'meeting:get-window-data')).toEqual({ meetingId: 'm1' });

  await shell.ask(meeting, 'meeting:close-window');
  expect(await shell.ask(main, 'meeting:has-window')).toBe(false);
  expect(main.sentOn('meeting-window-closed')).toHaveLength(1);
});

it('windows of different kinds stand side by side', async () => {
  await shell.ask(main, 'call:open-window', firstCall);
  await shell.ask(main, 'local-translation:open-window');
  const inPerson = newestWindow();
  expect(await shell.ask(inPerson, 'local-translation:is-window')).toBe(true);
  expect(await shell.ask(inPerson, 'call:is-call-window')).toBe(false);
  await shell.ask(main, 'local-translation:close-window');
  expect(main.sentOn('local-translation-window-closed')).toHaveLength(1);
  expect(main.sentOn('call-window-closed')).toEqual([]);
});
