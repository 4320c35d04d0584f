import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { markTokenRestored, setAuthToken } from '../session/tokenSlot';
import { makeToken } from '../testing/makeToken';
import { pointPageAt } from '../testing/pointPageAt';
import { startSocketServer } from '../testing/socketServer.mjs';

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 10_000 };

const server = startSocketServer();
pointPageAt(server.origin);
const { callSocketService: calls } = await import('./callSocketService');
const { messagingSocketService: messaging } = await import('./messagingSocket');
const { closeLines, reopenLines } = await import('./reopenLines');

const areConnected = () => [calls.isConnected(), messaging.isConnected()];

beforeEach(async () => {
  markTokenRestored();
  setAuthToken(makeToken('ana'));
  await Promise.all([calls.connect(), messaging.connect()]);
  server.tries.length = 0;
});

afterEach(async () => {
  closeLines(calls, messaging);
  await server.forget();
});

afterAll(() => server.stop());

it('opens each line once though several tell of the same, and sends what was written meanwhile', async () => {
  const told = [1, 2, 3].map(() => reopenLines(calls, messaging));
  // On a dead line it would be lost.
  messaging.sendMessageRead({ message_ids: ['m1'] } as never);
  expect(areConnected()).toEqual([false, false]);
  await Promise.all(told);
  expect([areConnected(), server.tries.length]).toEqual([[true, true], 2]);
  const read = ['message_read', { message_ids: ['m1'] }];
  await vi.waitFor(() => expect(server.received).toContainEqual(read), PATIENCE);
});

it('leaves a line alone that somebody has opened meanwhile', async () => {
  const reopened = reopenLines(calls, messaging);
  await messaging.connect();
  await reopened;
  expect([areConnected(), server.tries.length]).toEqual([[true, true], 2]);
});

it('opens none when the computer goes back to sleep', async () => {
  const reopened = reopenLines(calls, messaging);
  closeLines(calls, messaging);
  await reopened;
  expect([areConnected(), server.tries]).toEqual([[false, false], []]);
});
