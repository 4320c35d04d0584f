import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { clearAuthToken, markTokenRestored, setAuthToken } from '../session/tokenSlot';
import { makeToken } from '../testing/makeToken';
import { pointPageAt } from '../testing/pointPageAt';
import { startSocketServer } from '../testing/socketServer.mjs';
import type { CallEvents } from './callEvents';

// Clients wait a while before they come back.
vi.setConfig({ testTimeout: 20_000 });
/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 10_000 };

const server = startSocketServer();
pointPageAt(server.origin);
const { callSocketService: calls } = await import('./callSocketService');
const { presenceNow } = await import('./socketCallEmitters');
const { callerHandle } = await import('./socketEventHandlers');
const { i18nReady } = await import('../language');

const ONLINE = ['user_status_update', { isOnline: true }];
const sessionEnded = vi.fn();
window.addEventListener('auth:invalid', sessionEnded);

/** What the service says of the session when it is asked outside the line. */
const validateToken = vi.fn<() => Response>();
const ACCEPTED = () => Response.json({ user: { id: 'ana' } });
const REFUSED = () => Response.json({ error: 'TOKEN_EXPIRED' }, { status: 401 });

let cleanUps: (() => void)[] = [];

/** What the window's listeners hear of an event. */
function listenTo<Name extends keyof CallEvents>(event: Name) {
  const heard = vi.fn<(payload: CallEvents[Name]) => void>();
  calls.on(event, heard);
  cleanUps.push(() => calls.off(event, heard));
  return heard;
}

beforeAll(async () => void (await i18nReady));

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('fetch', async () => validateToken());
  validateToken.mockReset().mockImplementation(REFUSED);
  markTokenRestored();
  setAuthToken(makeToken('ana'));
});

afterEach(async () => {
  calls.disconnect();
  for (const cleanUp of cleanUps) cleanUp();
  cleanUps = [];
  sessionEnded.mockClear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  await server.forget();
});

afterAll(() => server.stop());

describe('connecting', () => {
  it('is done once for all who ask, and announces the person', async () => {
    const connected = listenTo('connect');
    expect(await Promise.all([calls.connect(), calls.connect()])).toEqual([true, true]);
    await calls.setUserOnline();
    calls.requestOnlineUsers();
    await vi.waitFor(
      () => expect(server.received).toEqual([ONLINE, ['get_online_users', {}]]),
      PATIENCE,
    );
    expect([server.tries.length, connected.mock.calls.length]).toEqual([1, 1]);
  });

  it('tells each new connection that the person is there, however soon it comes', async () => {
    await calls.connect();
    calls.disconnect();
    await calls.connect();
    await vi.waitFor(() => expect(server.received).toEqual([ONLINE, ONLINE]), PATIENCE);
  });

  it('says nothing else of a person whose window lies in the tray', async () => {
    const gone = { isOnline: false, active: false };
    presenceNow.handIn(() => gone);
    cleanUps.push(() => presenceNow.handIn(() => ({ isOnline: true })));
    await calls.connect();
    await calls.setUserOnline();
    calls.requestOnlineUsers();
    const expected = [
      ['user_status_update', gone],
      ['get_online_users', {}],
    ];
    await vi.waitFor(() => expect(server.received).toEqual(expected), PATIENCE);
  });

  it('presents the token in the other way when it is refused in the first', async () => {
    const token = makeToken('ana');
    setAuthToken(token);
    server.refuse = ({ authorization }) => (authorization ? null : new Error('INVALID_TOKEN'));
    expect(await calls.connect()).toBe(true);
    expect(server.tries).toEqual([{ token }, { authorization: `Bearer ${token}` }]);
    expect(sessionEnded).not.toHaveBeenCalled();
  });

  it('ends the session, once, when the token is refused in both ways', async () => {
    const refused = listenTo('connect_error');
    server.refuse = () => new Error('TOKEN_EXPIRED');
    expect(await calls.connect()).toBe(false);
    await vi.waitFor(() => expect(sessionEnded).toHaveBeenCalledOnce(), PATIENCE);
    expect(refused).toHaveBeenCalledOnce();
  });

  it.each([
    ['accepts the session', ACCEPTED],
    ['can say nothing of it', () => Response.json({}, { status: 503 })],
  ])('is tried again when the service refuses the line, but %s', async (_case, answer) => {
    validateToken.mockImplementation(answer);
    server.refuse = () =>
      server.tries.length > 2 ? null : new Error('Authentication service unavailable');
    const connected = listenTo('connect');
    expect(await calls.connect()).toBe(false);
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
    expect(sessionEnded).not.toHaveBeenCalled();
  });

  it('does not blame the session for other refusals', async () => {
    server.refuse = () => new Error('busy');
    expect(await calls.connect()).toBe(false);
    expect(server.tries).toHaveLength(1);
    expect(sessionEnded).not.toHaveBeenCalled();
  });

  it('ends a session that has run out, without showing its token', async () => {
    setAuthToken(makeToken('ana', -1));
    expect(await calls.connect()).toBe(false);
    expect([server.tries, sessionEnded.mock.calls.length]).toEqual([[], 1]);
  });

  it('works with a token that has run out only by the clock of this computer', async () => {
    validateToken.mockImplementation(ACCEPTED);
    setAuthToken(makeToken('ana', -1));
    expect(await calls.connect()).toBe(true);
  });

  it('waits for an answer on whether the session has run out', async () => {
    validateToken.mockImplementation(() => {
      throw new TypeError('Failed to fetch');
    });
    setAuthToken(makeToken('ana', -2));
    expect(await calls.connect()).toBe(false);
    validateToken.mockImplementation(REFUSED);
    await vi.waitFor(() => expect(sessionEnded).toHaveBeenCalledOnce(), PATIENCE);
    expect(server.tries).toEqual([]);
  });

  it('works for the next account although the one before left in the middle of it', async () => {
    const token = makeToken('ben');
    server.refuse = () => {
      calls.disconnect();
      setAuthToken(token);
      server.refuse = () => null;
      return new Error('SESSION_INVALID');
    };
    expect(await calls.connect()).toBe(false);
    expect(await calls.connect()).toBe(true);
    expect(server.tries.slice(1)).toEqual([{ token }]);
  });
});

describe('a connection that breaks', () => {
  it('comes back by itself and announces the person again', async () => {
    await calls.connect();
    await vi.waitFor(() => expect(server.received).toEqual([ONLINE]), PATIENCE);
    const [connected, disconnected] = [listenTo('connect'), listenTo('disconnect')];
    await server.stop();
    await vi.waitFor(() => expect(disconnected).toHaveBeenCalledOnce(), PATIENCE);
    calls.emitUserSpeaking({ call_session_id: 'c1', is_speaking: true });
    server.start();
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
    await vi.waitFor(() => expect(server.received).toEqual([ONLINE, ONLINE]), PATIENCE);
  });

  it.each(['endConnections', 'breakConnections'] as const)(
    'shows at once whether the session has ended meanwhile, after %s',
    async (breakOff) => {
      await calls.connect();
      server.refuse = () => new Error('SESSION_INVALID');
      server[breakOff]();
      await vi.waitFor(() => expect(sessionEnded).toHaveBeenCalledOnce(), PATIENCE);
    },
  );

  it('comes back although the service is not well at first', async () => {
    await calls.connect();
    const connected = listenTo('connect');
    server.refuse = () => (server.tries.length > 2 ? null : new Error('Internal error'));
    server.breakConnections();
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
  });

  it('waits as long as a service wants that goes away for a moment', async () => {
    await calls.connect();
    const [connected, callEnded] = [listenTo('connect'), listenTo('server_draining_call_ended')];
    const notice = { code: 'CALL_SERVICE_DRAINING', retry_after_ms: 50 };
    server.refuse = () => Object.assign(new Error('draining'), { data: notice });
    server.emit('server_draining', { ...notice, reason: 'drain_timeout' });
    await vi.waitFor(() => expect(server.tries.length).toBeGreaterThan(2), PATIENCE);
    expect([connected.mock.calls.length, callEnded.mock.calls.length]).toEqual([0, 1]);
    server.refuse = () => null;
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
  });
});

describe('a forced reconnection', () => {
  const attempts = () =>
    vi.mocked(console.error).mock.calls.filter(([line]) => line.includes('No hay token')).length;

  beforeEach(() => {
    vi.useFakeTimers();
    clearAuthToken();
  });

  it('is tried three times, once there is a network', async () => {
    const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    const result = calls.forceReconnect();
    await vi.advanceTimersByTimeAsync(10_000);
    online.mockReturnValue(true);
    window.dispatchEvent(new Event('online'));
    const steps = [
      [1499, 0],
      [1, 1],
      [1999, 1],
      [1, 2],
      [4000, 3],
    ] as const;
    for (const [waitMs, expected] of steps) {
      await vi.advanceTimersByTimeAsync(waitMs);
      expect(attempts()).toBe(expected);
    }
    expect(await result).toBe(false);
  });

  it('ends when the person signs out meanwhile', async () => {
    const result = calls.forceReconnect();
    calls.disconnect();
    await vi.advanceTimersByTimeAsync(10_000);
    expect([await result, attempts()]).toEqual([false, 0]);
  });
});

describe('an incoming call', () => {
  const call = { call_session_id: 'c1', caller_id: 'ben', caller_username: 'Ben' };

  /** Sends events and waits until they have arrived. */
  async function say(...events: string[]): Promise<void> {
    const marker = listenTo('call_ringing');
    for (const event of events) server.emit(event, call);
    server.emit('call_ringing');
    await vi.waitFor(() => expect(marker).toHaveBeenCalledOnce(), PATIENCE);
  }

  it('is told once when the service repeats itself, and to the desktop too', async () => {
    const showIncomingCall = vi.fn(async (_call: { body: string }) => true);
    vi.stubGlobal('desktopApi', { showIncomingCall });
    vi.useFakeTimers({ toFake: ['Date'] });
    const start = Date.now();
    await calls.connect();
    const [rang, rangDirectly] = [listenTo('incoming_call'), listenTo('incoming_call_direct')];
    await say('incoming_call', 'incoming_call_direct', 'incoming_call');
    vi.setSystemTime(start + 2000);
    await say('incoming_call');
    expect([rang.mock.calls, rangDirectly.mock.calls]).toEqual([[[call]], [[call]]]);
    vi.setSystemTime(start + 4000);
    await say('incoming_call');
    expect(rang).toHaveBeenCalledTimes(2);
    expect(showIncomingCall).toHaveBeenCalledTimes(3);
    expect(showIncomingCall).toHaveBeenCalledWith({
      callerName: 'Ben',
      callType: 'audio',
      title: 'Llamada entrante',
      body: 'Ben te está llamando',
      about: 'call of ben',
    });

    // Anybody may call themselves like a friend, or so that the rest of the notice is not seen.
    callerHandle.handIn(async () => '@zoe');
    cleanUps.push(() => callerHandle.handIn(async () => undefined));
    vi.setSystemTime(start + 8000);
    const name = `Ben${' '.repeat(200)}`;
    server.emit('incoming_call', { ...call, caller_username: name });
    await vi.waitFor(() => expect(showIncomingCall).toHaveBeenCalledTimes(4), PATIENCE);
    const { body } = showIncomingCall.mock.lastCall?.[0] ?? {};
    expect(body).toMatch(/^\W*Ben.{30,50}@zoe\W* te está llamando$/);
  });

  it('reaches every listener, whatever the others do with it', async () => {
    await calls.connect();
    const failing = vi.fn(() => {
      throw new Error('broken');
    });
    calls.on('call_ended', failing);
    cleanUps.push(() => calls.off('call_ended', failing));
    const heard = listenTo('call_ended');
    calls.on('call_ended', heard);
    await say('call_ended');
    expect([failing.mock.calls.length, heard.mock.calls.length]).toEqual([1, 1]);
  });
});
