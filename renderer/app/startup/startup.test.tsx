import i18next from 'i18next';
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { showPart, syncService, useMessagesStore } from '../../conversations';
import { noticeStore } from '../../core/notices';
import { AuthStore, type UserRecord } from '../../core/session';
import { callSocketService } from '../../core/sockets';
import { render } from '../../core/testing';
import { ContactsStore, GroupsStore } from '../../people';
import { DatabaseShut, openAccountDatabase } from '../../store';
import { STARTUP_DONE_EVENT, startupDone } from '../startupDone';
import { LocalDataStore, retryLocalData, useMainWindowStartup, useSessionEvents } from './index';

vi.mock('../../store', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  openAccountDatabase: vi.fn(),
}));

const ANA = { id: 'ana', preferredLanguage: 'es' } as UserRecord;
const BEN = { id: 'ben', preferredLanguage: 'en' } as UserRecord;
/** What a person has set, which must be there after a restart and gone after they left. */
const SETTING = '@original_voice_settings';

const started = vi.fn();
const removeListeners = vi.fn();
const open: { unmount(): Promise<void> }[] = [];

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(callSocketService, 'connect').mockResolvedValue(true);
  vi.spyOn(callSocketService, 'setUserOffline').mockReturnValue();
  vi.spyOn(syncService, 'init').mockResolvedValue();
  vi.spyOn(syncService, 'sync').mockResolvedValue(true);
  vi.spyOn(GroupsStore.getState(), 'init').mockResolvedValue();
  vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();
  vi.spyOn(useMessagesStore.getState(), 'setupSocketListeners').mockReturnValue(removeListeners);
  vi.mocked(openAccountDatabase).mockResolvedValue('abierta');
  window.addEventListener(STARTUP_DONE_EVENT, started);
});

afterEach(async () => {
  await signOut();
  for (const window of open.splice(0)) await window.unmount();
  window.removeEventListener(STARTUP_DONE_EVENT, started);
  vi.clearAllMocks();
  vi.restoreAllMocks();
  localStorage.clear();
});

function MainWindow() {
  useMainWindowStartup();
  useSessionEvents();
  return null;
}

async function openWindow() {
  open.push(await render(<MainWindow />));
}

const signIn = (user: UserRecord) =>
  act(async () => AuthStore.setState({ _hasHydrated: true, isAuthenticated: true, user }));
const signOut = () =>
  act(async () => AuthStore.setState({ _hasHydrated: true, isAuthenticated: false, user: null }));

it('starts once for an account, however often the window is drawn', async () => {
  await openWindow();
  await signIn(ANA);
  await openWindow();
  expect(openAccountDatabase).toHaveBeenCalledExactlyOnceWith('ana', expect.anything());
  expect(syncService.sync).toHaveBeenCalledOnce();
  expect(started).toHaveBeenCalledOnce();
  expect(useMessagesStore.getState().setupSocketListeners).toHaveBeenCalledTimes(2);
  await open.pop()?.unmount();
  expect(removeListeners).toHaveBeenCalledOnce();
});

it.each([
  [undefined, 'errors.localDataNotCleared'],
  ['disk-full', 'errors.diskFull'],
] as const)(
  'shows the screens also when the database can not be opened, and tries again when told to (%s)',
  async (reason, words) => {
    vi.mocked(openAccountDatabase).mockRejectedValue(new DatabaseShut(reason));
    await openWindow();
    await signIn(ANA);
    expect(started).toHaveBeenCalledOnce();
    expect(noticeStore.getState().aviso).toMatchObject({
      tipo: 'error',
      mensaje: i18next.t(words),
    });
    expect(callSocketService.connect).not.toHaveBeenCalled();

    await act(async () => retryLocalData());
    expect(LocalDataStore.getState().phase).toBe('shut');
    vi.mocked(openAccountDatabase).mockResolvedValue('abierta');
    // Whoever comes back to the window may have mended it elsewhere.
    await act(async () => window.dispatchEvent(new Event('focus')));
    expect(LocalDataStore.getState().phase).toBe('open');
    expect(useMessagesStore.getState().loadConversations).toHaveBeenCalled();
  },
);

it('asks for the key ring once, and has a first database made without it when that stays shut', async () => {
  vi.mocked(openAccountDatabase).mockImplementation(async (_account, options) => {
    if (!options?.isKeyRingLeftShut) throw new DatabaseShut('shut');
    return 'abierta';
  });
  await openWindow();
  await signIn(ANA);
  expect(LocalDataStore.getState()).toMatchObject({ phase: 'open' });
  expect(noticeStore.getState().aviso).toBeNull();
  expect(syncService.sync).toHaveBeenCalledOnce();
});

it('asks again at once when the answer was lost in a sleep', async () => {
  vi.mocked(openAccountDatabase).mockRejectedValueOnce(new Error('The connection was lost'));
  await openWindow();
  await signIn(ANA);
  expect(syncService.sync).toHaveBeenCalledOnce();
});

it('tells who looks elsewhere that their session has ended', async () => {
  const told = vi.fn(function notice() {});
  vi.stubGlobal('Notification', Object.assign(told, { permission: 'granted' }));
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  await openWindow();
  await signOut();
  await act(async () => AuthStore.setState({ error: 'Wrong password' }));
  expect(told).not.toHaveBeenCalled();
  hasFocus.mockReturnValue(false);
  await act(async () => AuthStore.setState({ error: 'Your session has ended' }));
  expect(told).toHaveBeenCalledExactlyOnceWith('Tavio', { body: 'Your session has ended' });
  vi.unstubAllGlobals();
  AuthStore.setState({ error: null });
});

it('opens nothing any more for who signed out while their database was shut', async () => {
  vi.mocked(openAccountDatabase).mockRejectedValueOnce(new DatabaseShut());
  await openWindow();
  await signIn(ANA);
  await signOut();
  await act(async () => retryLocalData());
  expect(openAccountDatabase).toHaveBeenCalledOnce();
  expect(LocalDataStore.getState().phase).toBe('open');
});

it('shows the stored chats although the service takes every request and answers none', async () => {
  vi.mocked(callSocketService.connect).mockReturnValue(new Promise(() => {}));
  vi.mocked(useMessagesStore.getState().loadConversations).mockImplementation(async () => {
    const chat = { id: 'ana_ben', user_id: 'ben', username: 'ben', last_message_time: 1 };
    useMessagesStore.setState({ conversations: [chat] });
  });
  await openWindow();
  await signIn(ANA);
  expect(started).toHaveBeenCalledOnce();
});

it('shows the chats of a long synchronisation while the rest is on its way, and no empty list', async () => {
  let end = (_isSynced: boolean) => {};
  vi.mocked(syncService.sync).mockReturnValue(new Promise((resolve) => (end = resolve)));
  await openWindow();
  await signIn(ANA);
  // Its first part may hold only what the list leaves out.
  await act(async () => showPart());
  expect(started).not.toHaveBeenCalled();

  const chat = { id: 'ana_ben', user_id: 'ben', username: 'ben', last_message_time: 1 };
  vi.mocked(useMessagesStore.getState().loadConversations).mockImplementation(async () =>
    useMessagesStore.setState({ conversations: [chat] }),
  );
  await act(async () => showPart());
  expect(started).toHaveBeenCalledOnce();
  const lists = vi.mocked(useMessagesStore.getState().loadConversations).mock.calls.length;
  await act(async () => showPart());
  expect(useMessagesStore.getState().loadConversations).toHaveBeenCalledTimes(lists + 1);
  await act(async () => end(true));
  useMessagesStore.setState({ conversations: [] });
});

it('shows what the first synchronisation brings also in the chat that is open by then', async () => {
  const loadMessages = vi.spyOn(useMessagesStore.getState(), 'loadMessages').mockResolvedValue();
  const brought = { ...syncService.getState(), hasBroughtNews: true };
  vi.spyOn(syncService, 'getState').mockReturnValue(brought);
  vi.mocked(syncService.sync).mockImplementation(async () => {
    const currentConversation = { id: 'ana_ben', user_id: 'ben', username: 'ben' };
    useMessagesStore.setState({ currentConversation });
    return true;
  });
  await openWindow();
  await signIn(ANA);
  await vi.waitFor(() => {
    expect(loadMessages).toHaveBeenCalledExactlyOnceWith('ana_ben', false);
  });
  useMessagesStore.setState({ currentConversation: null });
});

it('leaves the settings of who is about to be restored, and takes them when they leave', async () => {
  AuthStore.setState({ _hasHydrated: false });
  localStorage.setItem(SETTING, '{}');
  await openWindow();
  await signIn(ANA);
  expect(localStorage.getItem(SETTING)).toBe('{}');
  const eva = new Set(['eva']);
  ContactsStore.setState({
    bloqueados: eva,
    presenciaEnLinea: { ids: eva, usernames: eva },
  });
  await signOut();
  expect(localStorage.getItem(SETTING)).toBeNull();
  expect(ContactsStore.getState()).toMatchObject({ bloqueados: null, presenciaEnLinea: null });
});

it('starts afresh for the account that the token turns out to belong to', async () => {
  const answers: ((isSynced: boolean) => void)[] = [];
  vi.mocked(syncService.sync).mockImplementation(
    () => new Promise((resolve) => answers.push(resolve)),
  );
  await openWindow();
  await signIn(ANA);
  await act(async () => {
    window.dispatchEvent(new Event('auth:otra-cuenta'));
    AuthStore.setState({ user: BEN });
  });
  expect(vi.mocked(syncService.init).mock.calls).toEqual([['ana'], ['ben']]);

  // Ana's answer comes late: the screens are Ben's, and he has none yet.
  await act(async () => answers[0]?.(true));
  expect(GroupsStore.getState().init).not.toHaveBeenCalled();
  expect([startupDone, started.mock.calls.length]).toEqual([false, 0]);
  await act(async () => answers[1]?.(true));
  expect([startupDone, started.mock.calls.length]).toEqual([true, 1]);
});

it('shows nothing to who comes back while their last start is still under way', async () => {
  const openings: (() => void)[] = [];
  vi.mocked(openAccountDatabase).mockImplementation(
    () => new Promise((resolve) => openings.push(() => resolve('abierta'))),
  );
  await openWindow();
  await signIn(ANA);
  await signOut();
  await signIn(ANA);
  await act(async () => openings[0]?.());
  expect(startupDone).toBe(false);
  expect(useMessagesStore.getState().setupSocketListeners).not.toHaveBeenCalled();
  await act(async () => openings[1]?.());
  expect(startupDone).toBe(true);
});
