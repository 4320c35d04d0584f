import { io } from 'socket.io-client';
import { expect, it, vi } from 'vitest';
import { startSocketServer } from '../testing/socketServer.mjs';
import { closeSocket } from './closeSocket';

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 10_000 };

it('gives up a connection that is still opening on a dead way, for which all others wait', async () => {
  const server = startSocketServer();
  server.loseTheNext();
  const socket = io(server.origin, { transports: ['polling', 'websocket'] });
  await vi.waitFor(() => expect(server.waiting).toBe(1), PATIENCE);
  closeSocket(socket);
  await vi.waitFor(() => expect(server.waiting).toBe(0), PATIENCE);
});
