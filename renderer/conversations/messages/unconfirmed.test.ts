/*
 * Checks that an event told over the socket is noted in the database and said again after a
 * reconnection, until a connection has lived a full minute after it. A small map stands for the
 * table of notes, and `said` collects the message ids that reach the socket. Fake timers move the
 * minute along.
 */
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
  const notes = new Map<string, string>();
  // A note is removed only if its payload is still the same, so the end of the minute for `m2`
  // cannot take away the newer note for `m3`.
  const run = async (sql: string, [event, about, payload = '']: string[]) => {
    const key = `${event} ${about}`;
    if (sql.startsWith('INSERT')) notes.set(key, payload);
    else if (notes.get(key) === payload) notes.delete(key);
    return { success: true };
  };
  const all = async () => ({
    success: true,
    data: [...notes].map(([key, payload]) => ({ event: key.split(' ')[0], payload })),
  });
  vi.stubGlobal('desktopApi', { db: { run, all } });
  said = [];
  isConnected = true;
  vi.spyOn(messagingSocketService, 'isConnected').mockImplementation(() => isConnected);
  vi.spyOn(messagingSocketService, 'emit').mockImplementation((_event, payload) => {
    said.push('message_id' in payload ? String(payload.message_id) : '');
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Reads are noted per conversation, so a later one replaces the earlier; deletions are noted per
 * message and all stay.
 */
const read = (id: string) =>
  tellForSure('message_read', 'ana_bea', { message_id: id, sender_id: 'bea', reader_id: 'ana' });
const remove = (id: string) =>
  tellForSure('delete_message', id, { message_id: id, deleter_id: 'ana' });
async function reconnect(): Promise<string[]> {
  said = [];
  await repeatUnconfirmed();
  return said;
}

it('says again what the last connection may have lost, and only the latest of each', async () => {
  await remove('m1');
  await read('m2');
  await read('m3');
  expect(said).toEqual(['m1', 'm2', 'm3']);
  await vi.advanceTimersByTimeAsync(MINUTE_MS / 2);
  expect(await reconnect()).toEqual(['m1', 'm3']);
  // The end of the first connection's minute proves nothing.
  await vi.advanceTimersByTimeAsync(MINUTE_MS / 2);
  expect(await reconnect()).toEqual(['m1', 'm3']);
});

it('is silent about what a living connection took', async () => {
  await remove('m1');
  await vi.advanceTimersByTimeAsync(MINUTE_MS / 2);
  await read('m2');
  await vi.advanceTimersByTimeAsync(MINUTE_MS / 2);
  // By now `m1` has had its 60 seconds and `m2` only 30.
  expect(await reconnect()).toEqual(['m2']);
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  // A minute without a connection confirms nothing, so `m3` must still be repeated.
  isConnected = false;
  await read('m3');
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(await reconnect()).toEqual(['m3']);
});
