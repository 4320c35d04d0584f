import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  clearAuthToken,
  markTokenRestored,
  setAuthToken,
  setSocketGuestToken,
} from '../session/tokenSlot';
import { makeToken } from '../testing/makeToken';
import { pointPageAt } from '../testing/pointPageAt';
import { startSocketServer } from '../testing/socketServer.mjs';
import type { MessagingEvents } from './messagingEvents';

// Clients wait a while before they come back.
vi.setConfig({ testTimeout: 20_000 });
/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 10_000 };

const server = startSocketServer();
pointPageAt(server.origin);
const { messagingSocketService: messaging } = await import('./messagingSocket');

/** What the service says of the session when it is asked outside the line. */
const validateToken = vi.fn<() => Response>();

let cleanUps: (() => void)[] = [];

/** What the window's listeners hear of an event. */
function listenTo<Name extends keyof MessagingEvents>(event: Name) {
  const heard = vi.fn<(payload: MessagingEvents[Name]) => void>();
  messaging.on(event, heard);
  cleanUps.push(() => messaging.off(event, heard));
  return heard;
}

function said(event: string): unknown[] {
  return server.received.filter(([name]) => name === event).map(([, payload]) => payload);
}

const text = (id: string) => ({ id, type: 'text', text: 'hola' }) as const;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('fetch', async () => validateToken());
  validateToken.mockReset().mockReturnValue(Response.json({}, { status: 503 }));
  markTokenRestored();
  setAuthToken(makeToken('ana'));
});

afterEach(async () => {
  messaging.disconnect();
  for (const cleanUp of cleanUps) cleanUp();
  cleanUps = [];
  clearAuthToken();
  setSocketGuestToken();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  await server.forget();
});

afterAll(() => server.stop());

describe('connecting', () => {
  it('is done once for all who ask, and again for another account', async () => {
    await Promise.all([messaging.connect(), messaging.connect()]);
    await messaging.connect();
    expect(server.tries).toHaveLength(1);
    const token = makeToken('ben');
    setAuthToken(token);
    await messaging.connect();
    expect(server.tries.at(-1)).toEqual({ token });
    expect(server.tries).toHaveLength(2);
  });

  it('lets a guest in, but takes no guest for a person whose session has ended', async () => {
    clearAuthToken();
    await expect(messaging.connect()).rejects.toThrow('No authentication token found');
    setSocketGuestToken('guest');
    await messaging.connect();
    expect(server.tries).toEqual([{ token: 'guest' }]);
    messaging.disconnect();
    setAuthToken(makeToken('ana', -1));
    await expect(messaging.connect()).rejects.toThrow('No authentication token found');
  });

  it('can be broken off and begun again', async () => {
    server.refuse = () => {
      messaging.disconnect();
      return null;
    };
    await expect(messaging.connect()).rejects.toThrow('Connection superseded by a disconnect');
    server.refuse = () => null;
    await messaging.connect();
    expect(messaging.isConnected()).toBe(true);
  });

  it('is tried again unless the service refuses the session itself, too', async () => {
    const sessionEnded = vi.fn();
    window.addEventListener('auth:invalid', sessionEnded);
    cleanUps.push(() => window.removeEventListener('auth:invalid', sessionEnded));
    server.refuse = () =>
      server.tries.length > 1 ? null : new Error('Authentication service unavailable');
    const connected = listenTo('connect');
    await expect(messaging.connect()).rejects.toThrow('Authentication service unavailable');
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
    expect(sessionEnded).not.toHaveBeenCalled();

    messaging.disconnect();
    validateToken.mockReturnValue(Response.json({}, { status: 401 }));
    server.refuse = () => new Error('TOKEN_EXPIRED');
    await expect(messaging.connect()).rejects.toThrow('TOKEN_EXPIRED');
    await vi.waitFor(() => expect(sessionEnded).toHaveBeenCalledOnce(), PATIENCE);
  });
});

describe('without a connection', () => {
  it('keeps the last 50 events in order, and sends them before anybody hears of it', async () => {
    for (let at = 1; at <= 52; at += 1) messaging.sendMessage(text(`m${at}`));
    messaging.sendTyping('ben');
    const heard = listenTo('connect');
    heard.mockImplementation(() => messaging.sendMessage(text('m53')));
    await messaging.connect();
    await vi.waitFor(() => expect(server.received).toHaveLength(52), PATIENCE);
    expect(server.received.map(([event]) => event)).toEqual([
      'app_state_change',
      ...Array.from({ length: 51 }, () => 'send_message'),
    ]);
    const expected = Array.from({ length: 51 }, (_, at) => text(`m${at + 3}`));
    expect(said('send_message')).toEqual(expected);
  });

  it('keeps nothing of one account for the connection of another', async () => {
    messaging.sendMessage(text('of ana'));
    setAuthToken(makeToken('ben'));
    messaging.sendMessage(text('of ben'));
    await messaging.connect();
    await vi.waitFor(() => expect(said('send_message')).toEqual([text('of ben')]), PATIENCE);
  });

  it('keeps what was said with a token that has run out only by the clock of this computer', async () => {
    validateToken.mockReturnValue(Response.json({ user: { id: 'ana' } }));
    setAuthToken(makeToken('ana', -5));
    messaging.sendMessage(text('m1'));
    await messaging.connect();
    await vi.waitFor(() => expect(said('send_message')).toEqual([text('m1')]), PATIENCE);
  });

  it('waits for a service that went away, and sends once what was said meanwhile', async () => {
    await messaging.connect();
    const [connected, disconnected] = [listenTo('connect'), listenTo('disconnect')];
    await server.stop();
    await vi.waitFor(() => expect(disconnected).toHaveBeenCalledOnce(), PATIENCE);
    messaging.sendMessage(text('m1'));
    messaging.sendMessage(text('m2'));
    server.start();
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
    expect(messaging.laSesionSeRecupero()).toBe(false);
    await vi.waitFor(
      () => expect(said('send_message')).toEqual([text('m1'), text('m2')]),
      PATIENCE,
    );
  });

  it('misses nothing when the network was gone for a moment', async () => {
    await messaging.connect();
    const [connected, received] = [listenTo('connect'), listenTo('new_message')];
    // Only from here on does the service know where the window stopped listening.
    server.emit('new_message', text('before'));
    await vi.waitFor(() => expect(received).toHaveBeenCalledOnce(), PATIENCE);
    server.breakConnections();
    server.emit('new_message', text('meanwhile'));
    await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
    expect(messaging.laSesionSeRecupero()).toBe(true);
    await vi.waitFor(() => expect(received).toHaveBeenLastCalledWith(text('meanwhile')), PATIENCE);
  });

  it.each([
    ['endConnections', 'Internal error'],
    ['breakConnections', 'Internal error'],
    ['breakConnections', 'Authentication error'],
  ] as const)(
    'comes back after %s although the service says "%s" at first',
    async (breakOff, refusal) => {
      await messaging.connect();
      const connected = listenTo('connect');
      server.refuse = () => (server.tries.length > 2 ? null : new Error(refusal));
      server[breakOff]();
      await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), PATIENCE);
    },
  );
});

it('begins anew by itself when the answer that lets it in gets lost', async () => {
  await messaging.connect();
  const connected = listenTo('connect');
  server.refuse = () => (server.tries.length < 3 ? 'silence' : null);
  server.breakConnections();
  await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce(), 18_000);
  expect(server.tries).toHaveLength(3);
}, 40_000);

describe('a forced reconnection', () => {
  it('is one for all who ask, until somebody disconnects', async () => {
    server.refuse = () => new Error('busy');
    void messaging.forceReconnect();
    await messaging.forceReconnect();
    await vi.waitFor(() => expect(server.tries).toHaveLength(1), PATIENCE);
    messaging.disconnect();
    server.refuse = () => null;
    await messaging.forceReconnect();
    expect(messaging.isConnected()).toBe(true);
    expect(server.tries).toHaveLength(2);
  });
});

describe('the events of the service', () => {
  it('reach those who know them, whatever other listeners do', async () => {
    await messaging.connect();
    const failing = vi.fn(async () => {
      throw new Error('broken');
    });
    messaging.on('meeting_typing', failing);
    const [typing, unknown] = [listenTo('meeting_typing'), vi.fn()];
    messaging.on('meeting_typing', typing);
    messaging.on('group_stop_typing' as never, unknown);
    server.emit('group_stop_typing', {});
    server.emit('meeting_typing', { meeting_id: 'r1' });
    await vi.waitFor(
      () => expect(typing.mock.calls).toEqual([[{ meeting_id: 'r1' }], [{ meeting_id: 'r1' }]]),
      PATIENCE,
    );
    expect(failing).toHaveBeenCalledOnce();
    expect(unknown).not.toHaveBeenCalled();

    messaging.off('meeting_typing', failing);
    messaging.off('meeting_typing', typing);
    server.emit('meeting_typing', {});
    await vi.waitFor(() => expect(typing).toHaveBeenCalledTimes(3), PATIENCE);
  });
});

describe('a window that the person leaves and comes back to', () => {
  const show = (state: DocumentVisibilityState) => {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
    document.dispatchEvent(new Event('visibilitychange'));
  };

  it('tells the service, and connects again when it has lost it', async () => {
    await messaging.connect();
    show('hidden');
    show('visible');
    const states = () =>
      said('app_state_change').map((payload) => (payload as { state: string }).state);
    await vi.waitFor(
      () => expect(states()).toEqual(['foreground', 'background', 'foreground']),
      PATIENCE,
    );
    messaging.disconnect();
    show('hidden');
    show('visible');
    await vi.waitFor(() => expect(messaging.isConnected()).toBe(true), PATIENCE);
  });
});

it('says nothing of an empty list of read messages', async () => {
  await messaging.connect();
  const receipt = { reader_id: 'ana', meeting_id: 'r1' };
  messaging.sendMeetingMessagesRead({ ...receipt, message_ids: [] });
  messaging.sendMeetingMessagesRead({ ...receipt, message_ids: ['m1'] });
  await vi.waitFor(
    () =>
      expect(said('message_read')).toEqual([
        { ...receipt, message_ids: ['m1'], conversation_type: 'meeting' },
      ]),
    PATIENCE,
  );
});
