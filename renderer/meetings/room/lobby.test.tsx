import { act } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady, isolateText } from '../../core/language';
import type { LobbyEntry, MeetingsAdapter } from '../../core/meetings';
import { messagingSocketService } from '../../core/sockets';
import { type OpenedScreen, openScreen } from '../../core/testing';
import { learnServiceClock, serviceNow } from '../../core/times';
import { MeetingsService } from '../../store';
import { LobbyPanel } from './LobbyPanel';
import { useLobby } from './useLobby';

const { lobby } = texts.meetings;
const service = {
  kind: 'mock',
  getLobby: vi.fn<MeetingsAdapter['getLobby']>(),
  admitGuest: vi.fn<MeetingsAdapter['admitGuest']>(),
};
const showNotification = vi.fn(async () => true);
/** Who waits, as the service knows it. */
let waiting: LobbyEntry[];
let screen: OpenedScreen;

const person = (displayName: string): LobbyEntry => ({
  participantIdentity: `guest_${displayName}`,
  displayName,
  waitingSince: Date.now(),
});

function Door() {
  const state = useLobby('m1', true);
  return (
    <LobbyPanel
      {...state}
      onDismissError={state.dismissError}
      onAdmit={state.admit}
      onDeny={state.deny}
      onTakeBack={state.takeBackDenial}
    />
  );
}

beforeAll(async () => void (await i18nReady));

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(messagingSocketService, 'on');
  vi.stubGlobal('desktopApi', { showNotification });
  waiting = [person('Eva'), person('Omar')];
  service.getLobby.mockImplementation(async () => ({ success: true, data: waiting }));
  service.admitGuest.mockImplementation(async (_id, identity) => {
    waiting = waiting.filter(({ participantIdentity }) => participantIdentity !== identity);
    return { success: true };
  });
  MeetingsService.start(service as never);
  screen = await openScreen(<Door />);
});

afterEach(async () => {
  await screen.unmount();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

const pass = (ms: number) => act(async () => void (await vi.advanceTimersByTimeAsync(ms)));
const pressFirst = (name: string) => act(async () => screen.findAll(name)[0]?.click());
const denialOf = (name: string) => lobby.denied.replace('{{name}}', isolateText(name));

const sent = () => service.admitGuest.mock.calls.map((call) => call.slice(0, 3));

describe('a denial', () => {
  it('is sent after a while, once', async () => {
    await pressFirst(lobby.deny);
    expect(screen.text()).toContain(denialOf('Eva'));
    await pass(4999);
    expect(service.admitGuest).not.toHaveBeenCalled();
    await pass(10_000);
    expect(sent()).toEqual([['m1', 'guest_Eva', false]]);
    expect(screen.text()).not.toContain('Eva');
  });

  it('can be taken back until then', async () => {
    await pressFirst(lobby.deny);
    await screen.press(lobby.undo);
    await pass(10_000);
    expect(service.admitGuest).not.toHaveBeenCalled();
    expect(screen.findAll(lobby.admit)).toHaveLength(2);
  });

  it('is sent at the goodbye of who closes the window before that', async () => {
    await pressFirst(lobby.deny);
    dispatchEvent(new Event('pagehide'));
    expect(sent()).toEqual([['m1', 'guest_Eva', false]]);
    expect(service.admitGuest.mock.lastCall?.[3]).toMatchObject({ keepalive: true });
  });

  it('is not sent for somebody who has gone', async () => {
    await pressFirst(lobby.deny);
    waiting = [person('Omar')];
    const [, tell] = vi.mocked(messagingSocketService.on).mock.calls[0] ?? [];
    await act(async () => void tell?.({ meeting_id: 'm1' } as never));
    expect(screen.text()).not.toContain('Eva');
    await pass(10_000);
    expect(service.admitGuest).not.toHaveBeenCalled();
  });
});

it.each([lobby.admit, lobby.deny])('decides once when "%s" is pressed twice', async (name) => {
  const press = (detail: number) =>
    act(async () => {
      const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail });
      screen.findAll(name)[0]?.dispatchEvent(click);
    });
  await press(1);
  await press(2);
  expect(screen.findAll(name)).toHaveLength(1);
  await press(1);
  expect(screen.findAll(name)).toHaveLength(0);
});

it('says beside each button whom it is about', () => {
  const about = [lobby.deny, lobby.admit].map((name) =>
    screen.findAll(name).map((button) => {
      const id = button.getAttribute('aria-describedby') ?? '';
      return document.getElementById(id)?.textContent;
    }),
  );
  expect(about).toEqual([
    ['Eva', 'Omar'],
    ['Eva', 'Omar'],
  ]);
});

it('lets nobody in who has only just come to stand there', async () => {
  vi.spyOn(HTMLElement.prototype, 'offsetTop', 'get').mockImplementation(function (
    this: HTMLElement,
  ) {
    return 40 * [...(this.parentElement?.children ?? [])].indexOf(this);
  });
  const ignored = vi.spyOn(Element.prototype, 'animate');
  /** Whose rows take no press of the pointer since the last time. */
  const moved = () => {
    const names = ignored.mock.contexts.map(
      (row) => (row as Element).querySelector('strong')?.textContent,
    );
    ignored.mockClear();
    return names;
  };
  waiting = [...waiting, person('Zoe'), person('Kai')];
  await pass(10_000);
  expect(moved().slice(-2)).toEqual(['Zoe', 'Kai']);
  // Eva gives up, and the others move to her place and on.
  waiting = waiting.slice(1);
  await pass(10_000);
  expect(moved()).toEqual(['Omar', 'Zoe', 'Kai']);
  await pressFirst(lobby.admit);
  expect(moved()).toEqual([]);

  waiting = [...waiting, person('Ida')];
  await pass(10_000);
  expect(screen.text()).toContain('Ida');
  await screen.press(lobby.admitAll);
  expect(service.admitGuest.mock.calls.map(([, identity]) => identity)).toEqual([
    'guest_Omar',
    'guest_Zoe',
    'guest_Kai',
  ]);
});

it('admits everybody, and lists nobody again from an answer that was already under way', async () => {
  const old = waiting;
  let answerLate = () => {};
  service.getLobby.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answerLate = () => resolve({ success: true, data: old });
      }),
  );
  await pass(10_000);
  await screen.press(lobby.admitAll);
  expect(service.admitGuest).toHaveBeenCalledTimes(2);
  await act(async () => answerLate());
  expect(screen.text()).toBe('');
});

it.each([-2, 0, 2])('tells how long people wait, with a clock %d days off', async (days) => {
  learnServiceClock(Date.now() + days * 24 * 3_600_000);
  waiting = [{ ...person('Ida'), waitingSince: serviceNow() }];
  await pass(90_000);
  expect(screen.text()).toMatch(/Ida1m/);
  learnServiceClock(Date.now());
});

it('names who could not be told, and lists them again', async () => {
  service.admitGuest.mockResolvedValueOnce({ success: false, error: 'NO_SOCKET' });
  await pressFirst(lobby.admit);
  expect(screen.text()).toContain(lobby.noSocket.replace('{{name}}', isolateText('Eva')));
  expect(screen.findAll(lobby.admit)).toHaveLength(2);
  await screen.press(texts.common.close);
  expect(screen.text()).not.toContain(lobby.noSocket.slice(0, 5));
});

it('tells who looks elsewhere of those who arrive', async () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  waiting = [...waiting, person('Zoe')];
  await pass(10_000);
  const body = lobby.notificationBody;
  expect(showNotification).toHaveBeenLastCalledWith({ title: 'Zoe', body });
  waiting = [...waiting, person('Ida'), person('Kai')];
  await pass(10_000);
  const title = lobby.title_other.replace('{{count}}', '2');
  expect(showNotification).toHaveBeenLastCalledWith({ title, body });
});
