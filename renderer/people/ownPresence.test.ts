import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callSocketService } from '../core/sockets';
import { isInCall, onCallChanges } from './neededFromAbove';
import { announcePresence, ownPresence, PRESENCE_AWAY_DELAY_MS } from './ownPresence';

const HERE = { isOnline: true, active: true };
const LOOKING_AWAY = { isOnline: true, active: false };
const GONE = { isOnline: false, active: false };

/** What the main process tells of the windows. */
const bridge = { hidden: listeners(), front: listeners(), callClosed: listeners() };
const calls = listeners();
let said: unknown[];
let stop: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('desktopApi', {
    onPresenciaEscondida: bridge.hidden.add,
    onPresenciaDelante: bridge.front.add,
    callWindow: { onCallWindowClosed: bridge.callClosed.add },
    meetingWindow: { onWindowClosed: () => () => {} },
  });
  said = [];
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  vi.spyOn(callSocketService, 'isConnected').mockReturnValue(true);
  vi.spyOn(callSocketService, 'anunciarLaPresencia').mockImplementation((it) => said.push(it));
  vi.spyOn(callSocketService, 'requestOnlineUsers').mockImplementation(() => said.push('who?'));
  onCallChanges.handIn((listener) => calls.add(listener));
  stop = announcePresence();
  connect();
  said = [];
});

afterEach(() => {
  stop();
  isInCall.handIn(() => false);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function listeners() {
  const all = new Set<(value: boolean) => void>();
  return {
    add(listener: (value: boolean) => void) {
      all.add(listener);
      return () => all.delete(listener);
    },
    tell: (value = true) => {
      for (const listener of all) listener(value);
    },
  };
}

function connect() {
  Reflect.get(callSocketService, 'bus').emit('connect', undefined);
}

function closeToTray() {
  bridge.hidden.tell(true);
  bridge.front.tell(false);
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS);
}

it('says goodbye at once, and once, when the window is closed to the tray', () => {
  closeToTray();
  expect(said).toEqual([GONE]);
  bridge.hidden.tell(false);
  expect(said).toEqual([GONE, HERE, 'who?']);
});

it('keeps quiet about a short look at something else', () => {
  bridge.front.tell(false);
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS / 3);
  bridge.front.tell(true);
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS);
  expect(said).toEqual(['who?']);
});

it('tells of a long one, and of the return', () => {
  vi.mocked(document.hasFocus).mockReturnValue(false);
  window.dispatchEvent(new Event('blur'));
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS);
  vi.mocked(document.hasFocus).mockReturnValue(true);
  window.dispatchEvent(new Event('focus'));
  expect(said).toEqual([LOOKING_AWAY, HERE, 'who?']);
});

it('counts somebody who talks as there, whatever is in front, and follows the window again after that', () => {
  vi.mocked(document.hasFocus).mockReturnValue(false);
  window.dispatchEvent(new Event('blur'));
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS);
  isInCall.handIn(() => true);
  calls.tell();
  expect(said).toEqual([LOOKING_AWAY, HERE]);
  bridge.front.tell(false);
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS);
  expect(said).toEqual([LOOKING_AWAY, HERE]);
  isInCall.handIn(() => false);
  calls.tell();
  vi.advanceTimersByTime(PRESENCE_AWAY_DELAY_MS);
  expect(said).toEqual([LOOKING_AWAY, HERE, LOOKING_AWAY]);
});

it('says goodbye again for each window that spoke for the person', () => {
  isInCall.handIn(() => true);
  closeToTray();
  expect(said).toEqual([]);
  isInCall.handIn(() => false);
  bridge.callClosed.tell();
  bridge.callClosed.tell();
  expect(said).toEqual([GONE, GONE]);
});

it('says goodbye for a window in the tray once the call is over whose own window is gone', () => {
  vi.mocked(document.hasFocus).mockReturnValue(false);
  isInCall.handIn(() => true);
  closeToTray();
  bridge.callClosed.tell();
  isInCall.handIn(() => false);
  calls.tell();
  calls.tell();
  expect(said).toEqual([HERE, GONE]);
});

it('tells each new connection afresh, what it missed included', () => {
  vi.mocked(callSocketService.isConnected).mockReturnValue(false);
  closeToTray();
  expect(said).toEqual([]);
  connect();
  connect();
  expect(said).toEqual(['who?', GONE, 'who?', GONE]);
});

it('does not take a window for seen that was opened in the tray', () => {
  stop();
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  vi.mocked(document.hasFocus).mockReturnValue(false);
  expect(ownPresence()).toEqual(GONE);
  stop = announcePresence();
  connect();
  expect(said).toEqual(['who?', GONE, 'who?', GONE]);
});

it('is silent after its end', () => {
  bridge.front.tell(false);
  stop();
  connect();
  closeToTray();
  window.dispatchEvent(new Event('focus'));
  expect(said).toEqual([]);
});
