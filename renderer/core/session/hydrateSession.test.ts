import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { KEY_STORE_LOCKED, KEY_STORE_MISSING } from '../../../bridge';
import { AUTH_TOKEN_KEY } from '../constants';
import { makeToken } from '../testing/makeToken';
import { ANA, BEN, fakeSurroundings } from './fakeSurroundings';
import { toUserRecord } from './userRecord';

vi.mock('../sockets', () => ({}));

let around: ReturnType<typeof fakeSurroundings>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  around = fakeSurroundings();
});

afterEach(() => {
  localStorage.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function loadWindow() {
  vi.resetModules();
  const session = await import('./index');
  return { ...session, state: session.AuthStore.getState };
}

describe('a window that starts', () => {
  it('gets its session back, once, also when the desktop is late', async () => {
    around.leaveSession(ANA);
    localStorage.setItem(AUTH_TOKEN_KEY, 'left by an earlier version');
    vi.stubGlobal('desktopApi', undefined);
    const { hydrateSession, getAuthTokenWhenRestored, state } = await loadWindow();
    const token = getAuthTokenWhenRestored();
    const hydrated = hydrateSession();
    await vi.advanceTimersByTimeAsync(1900);
    vi.stubGlobal('desktopApi', around.desktop);
    await vi.advanceTimersByTimeAsync(100);
    expect(hydrateSession()).toBe(hydrated);
    await hydrated;
    expect(await token).toBe('token-of-ana');
    expect(state()).toMatchObject({ _hasHydrated: true, isAuthenticated: true });
    expect(localStorage.getItem(AUTH_TOKEN_KEY)).toBeNull();
  });

  it('can use its token although the clock of this computer is days behind', async () => {
    const token = makeToken('ana');
    vi.setSystemTime(Date.now() - 2 * 24 * 3_600_000);
    around.leaveSession(ANA, token);
    const { hydrateSession } = await loadWindow();
    const { isUsableToken } = await import('../net');
    expect(isUsableToken(token)).toBe(false);
    await hydrateSession();
    expect(isUsableToken(token)).toBe(true);
  });

  it.each([
    ['there is no desktop', () => vi.stubGlobal('desktopApi', undefined)],
    [
      'the store fails',
      () => around.desktop.persistentStore.get.mockRejectedValue(new Error('locked')),
    ],
    ['what is stored is no session', () => around.stored.set(AUTH_TOKEN_KEY, { a: 1 })],
  ])('is signed out and keeps nobody waiting when %s', async (_case, arrange) => {
    arrange();
    const { hydrateSession, getAuthTokenWhenRestored, state } = await loadWindow();
    const token = getAuthTokenWhenRestored();
    const hydrated = hydrateSession();
    await vi.advanceTimersByTimeAsync(2000);
    await hydrated;
    expect(await token).toBeNull();
    expect(state()).toMatchObject({ _hasHydrated: true, isAuthenticated: false });
  });
});

describe("a window that starts while the desktop's key ring is locked", () => {
  const locked = { success: false, error: KEY_STORE_LOCKED };
  const phaseOf = (session: Awaited<ReturnType<typeof loadWindow>>) =>
    session.KeyRingStore.getState().phase;

  beforeEach(() => around.leaveSession(ANA));

  it('waits for it, may ask again, and then has its session back', async () => {
    const { get } = around.desktop.persistentStore;
    const open = get.getMockImplementation();
    get.mockResolvedValue(locked);
    const session = await loadWindow();
    const hydrated = session.hydrateSession();
    await vi.waitFor(() => expect(phaseOf(session)).toBe('shut'));
    const timesAsked = () => get.mock.calls.filter(([, mayAsk]) => mayAsk).length;
    expect(timesAsked()).toBe(1);
    session.askForKeyRing();
    await vi.waitFor(() => expect(timesAsked()).toBe(2));
    // Opened by another program, for instance.
    if (open) get.mockImplementation(open);
    await vi.advanceTimersByTimeAsync(2000);
    await hydrated;
    expect(phaseOf(session)).toBe('open');
    expect(session.state()).toMatchObject({ isAuthenticated: true, user: ANA });
  });

  it('asks nobody for one that is switched off, and goes on by itself once it is there', async () => {
    const { get } = around.desktop.persistentStore;
    const open = get.getMockImplementation();
    get.mockResolvedValue({ success: false, error: KEY_STORE_MISSING });
    const session = await loadWindow();
    const hydrated = session.hydrateSession();
    await vi.waitFor(() => expect(phaseOf(session)).toBe('missing'));
    await vi.advanceTimersByTimeAsync(30_000);
    expect(get.mock.calls.some(([, mayAsk]) => mayAsk)).toBe(false);
    if (open) get.mockImplementation(open);
    dispatchEvent(new Event('focus'));
    await hydrated;
    expect(session.state()).toMatchObject({ isAuthenticated: true, user: ANA });
  });

  it('lets the person sign in anew, and does not end the session that it could not read', async () => {
    around.desktop.persistentStore.get.mockResolvedValue(locked);
    const session = await loadWindow();
    const hydrated = session.hydrateSession();
    await vi.waitFor(() => expect(phaseOf(session)).toBe('shut'));
    session.leaveKeyRingShut();
    await hydrated;
    session.state().clearError();
    await vi.advanceTimersByTimeAsync(300);
    expect(session.state()).toMatchObject({ _hasHydrated: true, isAuthenticated: false });
    expect(around.stored.get('auth-storage')).toMatchObject({ state: { isAuthenticated: true } });

    session.state().setUser(toUserRecord(BEN));
    await vi.advanceTimersByTimeAsync(300);
    expect(around.stored.get('auth-storage')).toMatchObject({ state: { user: { id: 'ben' } } });
  });
});

it('makes the files of the local storage anew until it worked once, and keeps the settings', async () => {
  const wipe = around.desktop.borrarElAlmacenLocalDeVerdad;
  const start = async () => {
    const { hydrateSession } = await loadWindow();
    await hydrateSession();
    await vi.advanceTimersByTimeAsync(300);
  };
  localStorage.setItem('@theme_mode', 'dark');
  wipe.mockResolvedValueOnce({ success: false });
  await start();
  await start();
  await start();
  expect(wipe).toHaveBeenCalledTimes(2);
  expect(localStorage.getItem('@theme_mode')).toBe('dark');
});

it('writes the last state of a burst, and none after its removal', async () => {
  const set = vi.spyOn(around.desktop.persistentStore, 'set');
  vi.resetModules();
  const { DesktopStorage } = await import('./desktopStorage');
  for (const step of [1, 2, 3]) {
    DesktopStorage.setItem('auth-storage', JSON.stringify({ step }));
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(200);
  expect(set.mock.calls).toEqual([['auth-storage', { step: 3 }]]);
  expect(await DesktopStorage.getItem('auth-storage')).toBe('{"step":3}');

  DesktopStorage.setItem('auth-storage', '{"step":4}');
  await DesktopStorage.removeItem('auth-storage');
  await vi.advanceTimersByTimeAsync(300);
  expect(await DesktopStorage.getItem('auth-storage')).toBeNull();
});

describe('the installation', () => {
  it('keeps its id over windows and sign-outs', async () => {
    const id = (await loadWindow()).getDeviceId();
    const { getDeviceId, authService } = await loadWindow();
    authService.clearLocalData();
    expect(getDeviceId()).toBe(id);
  });

  it.each([
    [' Portátil de Ana ', 'Portátil de Ana'],
    ['  ', null],
    [new Error('gone'), null],
  ])('is asked once for its name: %s', async (answer, name) => {
    const ask = around.desktop.nombreDelAparato;
    if (answer instanceof Error) ask.mockRejectedValue(answer);
    else ask.mockResolvedValue(answer);
    const { getDeviceName } = await loadWindow();
    expect([await getDeviceName(), await getDeviceName()]).toEqual([name, name]);
    expect(ask).toHaveBeenCalledOnce();
  });
});
