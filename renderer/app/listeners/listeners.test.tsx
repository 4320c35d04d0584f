import { act } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { changeAppLanguage, i18nReady } from '../../core/language';
import { AuthStore } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { render, signInAs } from '../../core/testing';
import { DeepLinkListener, MeetingRemindersListener, NotificationHandler, TrayTextsSync } from '.';

/** What the page's own notices were told, and how to click them. */
class FakeNotification {
  static permission = 'granted';
  static shown: FakeNotification[] = [];
  onclick?: () => void;
  constructor(
    readonly title: string,
    readonly options: NotificationOptions,
  ) {
    FakeNotification.shown.push(this);
  }
}

const desktop = {
  followLink: (_link: string) => {},
  clickNotice: (_target: unknown) => {},
  showNotification: vi.fn(),
  ponerLosTextosDeLaBandeja: vi.fn(),
};
let remind: (payload: unknown) => void;
let location: ReturnType<typeof useLocation>;
let page: Awaited<ReturnType<typeof render>>;

beforeAll(() => i18nReady);

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    if (event === 'meeting_starting') remind = listener as typeof remind;
  });
  vi.stubGlobal('Notification', FakeNotification);
  vi.stubGlobal('desktopApi', {
    ...desktop,
    deepLinks: {
      onDeepLink: (listener: typeof desktop.followLink) => {
        desktop.followLink = listener;
        return () => {};
      },
    },
    onNotificationClick: (listener: typeof desktop.clickNotice) => {
      desktop.clickNotice = listener;
      return () => {};
    },
  });
  await changeAppLanguage('es');
  page = await render(
    <MemoryRouter>
      <DeepLinkListener />
      <TrayTextsSync />
      <MeetingRemindersListener enabled />
      <NotificationHandler />
      <Address />
    </MemoryRouter>,
  );
});

afterEach(async () => {
  await page.unmount();
  await signIn(null);
  FakeNotification.shown = [];
  FakeNotification.permission = 'granted';
  vi.clearAllMocks();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function Address() {
  location = useLocation();
  return null;
}

const signIn = (id: string | null) =>
  act(async () => {
    signInAs(id);
    AuthStore.setState({ isAuthenticated: id !== null });
  });
const followLink = (link: string) => act(async () => desktop.followLink(link));

it('goes to the meeting of a link, and stays for any other', async () => {
  await signIn('ana');
  await followLink('tavio://settings');
  expect(location.pathname).toBe('/');
  await followLink('tavio://meet/439812007?t=ab%20c');
  expect(location).toMatchObject({
    pathname: '/meetings/join',
    state: { joinCode: '439812007', inviteToken: 'ab c' },
  });
});

it('keeps the last link for who has to sign in first, and uses it once', async () => {
  await followLink('tavio://meet/111111111');
  await followLink('tavio://meet/222222222');
  expect(location.pathname).toBe('/');
  await signIn('ana');
  expect(location.state).toEqual({ joinCode: '222222222', inviteToken: undefined });
  const { key } = location;
  await signIn(null);
  await signIn('ben');
  expect(location.key).toBe(key);
});

it.each([
  [
    { conversationId: 'a_b', senderId: 'b', senderUsername: 'bea', isGroup: false },
    { conversationId: 'a_b', userId: 'b', username: 'bea', isGroup: false },
  ],
  [
    { conversationId: 'g1', senderId: 'b', isGroup: true, groupId: 'g1', groupName: 'Equipo' },
    { conversationId: 'g1', userId: 'g1', username: 'Equipo', isGroup: true },
  ],
])('opens the chat of a clicked notice', async (target, state) => {
  const click = () => act(async () => desktop.clickNotice({ type: 'message', ...target }));
  await click();
  expect(location.pathname).toBe('/');
  await signIn('ana');
  await click();
  expect(location).toMatchObject({ pathname: `/chat/${target.conversationId}`, state });
});

it('reminds of a meeting once, also of one without a name or a time', async () => {
  remind({ meeting_id: 'm1', title: 'Feria', starts_at: new Date(2027, 0, 1, 9, 5).getTime() });
  remind({ meetingId: 'm1' });
  remind({ title: 'Ninguna' });
  remind({ meetingId: 'm2' });
  expect(FakeNotification.shown).toMatchObject([
    { title: 'Feria', options: { body: 'Empieza a las 09:05', silent: false } },
    { title: 'Reuniones', options: { body: 'Tu reunión empieza en cinco minutos' } },
  ]);
  await act(async () => FakeNotification.shown[0]?.onclick?.());
  expect(location.pathname).toBe('/meetings/m1');

  const moved = new Date(2027, 0, 1, 10).getTime();
  for (let times = 0; times < 2; times += 1) remind({ meeting_id: 'm1', starts_at: moved });
  expect(FakeNotification.shown).toHaveLength(3);
});

it('leaves the reminder to the desktop where the page may not show it', () => {
  FakeNotification.permission = 'denied';
  remind({ meetingId: 'm3', title: 'Feria' });
  expect(FakeNotification.shown).toEqual([]);
  expect(desktop.showNotification).toHaveBeenCalledExactlyOnceWith({
    title: 'Feria',
    body: 'Tu reunión empieza en cinco minutos',
    silent: false,
  });
});

it("tells the tray the words of the person's language", async () => {
  await act(() => changeAppLanguage('en'));
  expect(desktop.ponerLosTextosDeLaBandeja.mock.calls).toEqual([
    [{ mostrar: 'Mostrar Tavio', salir: 'Salir' }],
    [{ mostrar: 'Show Tavio', salir: 'Quit' }],
  ]);
});
