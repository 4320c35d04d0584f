import { createServer, type Server } from 'node:http';
import type { Server as HttpsServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';

/**
 * The same service without TLS. A person's own browser doesn't know this service's certificate, but
 * takes what comes from its own computer for safe.
 */
export async function openPlainDoor(server: HttpsServer, port: number) {
  const door = createServer((request, response) => server.emit('request', request, response));
  door.on('upgrade', (request, socket, head) => server.emit('upgrade', request, socket, head));
  const lines = new Set<Socket>();
  door.on('connection', (line) => {
    lines.add(line);
    line.once('close', () => lines.delete(line));
  });
  // Links hold over a restart as long as the port is free.
  await listen(door, port).catch(() => listen(door, 0));
  return {
    host: `127.0.0.1:${(door.address() as AddressInfo).port}`,
    close(): Promise<void> {
      const closed = new Promise<void>((resolve) => door.close(() => resolve()));
      for (const line of lines) line.destroy();
      return closed;
    },
  };
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject);
      resolve();
    });
  });
}
