import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { messagingSocketService } from '../../core/sockets';
import { signInAs } from '../../core/testing';
import { repeatUnconfirmed, tellForSure } from './unconfirmed';

const MINUTE_MS = 60_000;
let said: string[];
let isConnected: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  signInAs('ana');
  said = [];
  isConnected = true;
  vi.spyOn(messagingSocketService, 'isConnected').mockImplementation(() => isConnected);
  vi.spyOn(messagingSocketService, 'emit').mockImplementation((_event, payload) => {
    said.push('message_id' in payload ? String(payload.message_id) : '');
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  localStorage.clear();
});

const read = (id: string) =>
  tellForSure('message_read', 'ana_bea', { message_id: id, sender_id: 'bea', reader_id: 'ana' });
const remove = (id: string) =>
  tellForSure('delete_message', id, { message_id: id, deleter_id: 'ana' });
function reconnect(): string[] {
  said = [];
  repeatUnconfirmed();
  return said;
}

it('says again what the last connection may have lost, and only the latest of each', () => {
  remove('m1');
  read('m2');
  read('m3');
  vi.advanceTimersByTime(MINUTE_MS / 2);
  expect(reconnect()).toEqual(['m1', 'm3']);
  // The end of the first connection's minute proves nothing.
  vi.advanceTimersByTime(MINUTE_MS / 2);
  expect(reconnect()).toEqual(['m1', 'm3']);
  signInAs('ben');
  expect(reconnect()).toEqual([]);
});

it('is silent about what a living connection took', () => {
  remove('m1');
  vi.advanceTimersByTime(MINUTE_MS / 2);
  read('m2');
  vi.advanceTimersByTime(MINUTE_MS / 2);
  expect(reconnect()).toEqual(['m2']);
  vi.advanceTimersByTime(MINUTE_MS);
  isConnected = false;
  read('m3');
  vi.advanceTimersByTime(MINUTE_MS);
  expect(reconnect()).toEqual(['m3']);
});
