import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ParticipantStatus, ParticipantWindowData } from '../../bridge';
import { createFakeShell, type FakeShell, type FakeWindow } from '../../shell/fakeShell';
import { registerParticipantWindows } from './participantWindows';

let shell: FakeShell;
let main: FakeWindow;
let inPerson: FakeWindow;

beforeEach(() => {
  shell = createFakeShell();
  main = shell.windows.create();
  inPerson = shell.windows.create();
  registerParticipantWindows(shell, { mainWindow: () => main });
});

afterEach(() => {
  vi.useRealTimers();
});

const dataOf = (participantNumber: number, token = 'secret') =>
  ({ participantNumber, token }) as ParticipantWindowData;

async function openParticipant(participantNumber: number, opener = inPerson): Promise<FakeWindow> {
  const data = dataOf(participantNumber);
  const answer = await shell.ask(opener, 'local-translation:open-participant-window', data);
  expect(answer).toEqual({ success: true });
  const window = shell.windows.all().at(-1);
  if (!window) throw new Error('No window is open');
  return window;
}

describe('a participant window', () => {
  it('is never shown, and gets the newest data of its number', async () => {
    const first = await openParticipant(1);
    const second = await openParticipant(2);
    expect([first.isVisible(), second.isVisible()]).toEqual([false, false]);
    expect(second.loads).toEqual([{ participantWindow: '2' }]);

    const again = dataOf(1, 'newer');
    expect(await shell.ask(main, 'local-translation:open-participant-window', again)).toEqual({
      success: true,
      alreadyOpen: true,
    });
    expect(await shell.ask(first, 'local-translation:get-participant-data')).toEqual(again);
    expect(await shell.ask(second, 'local-translation:get-participant-data')).toEqual(dataOf(2));
    expect(await shell.ask(main, 'local-translation:get-participant-data')).toBeNull();
    expect(await shell.ask(first, 'local-translation:is-participant-window')).toBe(1);
    expect(await shell.ask(second, 'local-translation:is-participant-window')).toBe(2);
    expect(await shell.ask(inPerson, 'local-translation:is-participant-window')).toBeNull();
  });

  it('that did not load is a failure, and leaves its place to the next try', async () => {
    shell.computer.beforeLoad = () => Promise.reject(new Error('no page'));
    expect(
      await shell.ask(inPerson, 'local-translation:open-participant-window', dataOf(1)),
    ).toEqual({ success: false, error: 'no page' });
    expect(shell.windows.all()).toEqual([main, inPerson]);
    expect(main.sentOn('participant-window-closed')).toEqual([]);

    shell.computer.beforeLoad = () => undefined;
    await openParticipant(1);
  });

  it('announces its end to the main window and its opener, by whatever cause', async () => {
    const first = await openParticipant(1);
    await openParticipant(2);
    first.crash();
    expect(main.sentOn('participant-window-closed')).toEqual([{ participantNumber: 1 }]);
    await shell.ask(inPerson, 'local-translation:close-all-participant-windows');
    const both = [{ participantNumber: 1 }, { participantNumber: 2 }];
    expect(main.sentOn('participant-window-closed')).toEqual(both);
    expect(inPerson.sentOn('participant-window-closed')).toEqual(both);
    expect(shell.windows.all()).toEqual([main, inPerson]);
  });

  it('does not outlive the window that opened it, nor touch a session begun since', async () => {
    vi.useFakeTimers();
    const ofInPerson = await openParticipant(1);
    const ofMain = await openParticipant(2, main);
    await inPerson.close();
    expect(ofInPerson.sentOn('end-session')).toHaveLength(1);
    expect(ofMain.sentOn('end-session')).toEqual([]);

    const successor = await openParticipant(1, main);
    await vi.advanceTimersByTimeAsync(500);
    expect(ofInPerson.isDestroyed()).toBe(true);
    expect(shell.windows.all()).toEqual([main, ofMain, successor]);
    expect(await shell.ask(successor, 'local-translation:is-participant-window')).toBe(1);
    expect(main.sentOn('participant-window-closed')).toEqual([]);

    main.reload();
    await vi.advanceTimersByTimeAsync(500);
    expect(shell.windows.all()).toEqual([main]);
  });
});

describe('the session', () => {
  it('tells the visible windows how each participant is', async () => {
    const first = await openParticipant(1);
    const status: ParticipantStatus = { participantNumber: 1, status: 'connected', isMuted: false };
    shell.tell(first, 'participant-status-update', status);
    shell.tell(first, 'participant-status-update', { ...status, participantNumber: 3 });
    shell.tell(first, 'participant-status-update', null as never);
    expect(main.sentOn('participant-status-update')).toEqual([status]);
    expect(inPerson.sentOn('participant-status-update')).toEqual([status]);
    expect(first.sentOn('participant-status-update')).toEqual([]);
  });

  it('mutes only a participant who is there', async () => {
    const second = await openParticipant(2);
    expect(await shell.ask(inPerson, 'participant-toggle-mute', 2)).toEqual({ success: true });
    expect(second.sentOn('toggle-mute')).toHaveLength(1);
    expect(await shell.ask(inPerson, 'participant-toggle-mute', 1)).toEqual({
      success: false,
      error: 'Ventana no encontrada',
    });
  });

  it('gives the participants time to leave before its end is answered', async () => {
    vi.useFakeTimers();
    expect(await shell.ask(inPerson, 'request-end-session')).toEqual({ success: true });

    const first = await openParticipant(1);
    const answered = vi.fn();
    void shell.ask(inPerson, 'request-end-session').then(answered);
    await vi.advanceTimersByTimeAsync(499);
    expect(first.sentOn('end-session')).toHaveLength(1);
    expect(answered).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(answered).toHaveBeenCalledWith({ success: true });
    expect(first.isDestroyed()).toBe(false);
  });
});
