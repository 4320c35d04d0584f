import type { Socket } from 'socket.io-client';

/** For what is still to be said on a line that works. */
const GOODBYE_MS = 500;

/**
 * By itself the client waits until its last request is answered, on a dead way for minutes. All that time it
 * tries to open a lasting connection there, and the engine lets every other one to the same server wait for
 * that, those of calls included.
 */
export function closeSocket(socket: Socket): void {
  const { engine } = socket.io;
  socket.disconnect();
  setTimeout(() => engine?.transport.close(), GOODBYE_MS);
}
