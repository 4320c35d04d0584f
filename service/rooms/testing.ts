import { randomBytes } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { createHttpServer, createRouter, ensureCertificate } from '../http';
import { createMediaRooms } from './mediaRooms';

export type TestRooms = Awaited<ReturnType<typeof startTestRooms>>;

/** Media rooms with nothing around them. */
export async function startTestRooms({ keepPlaceMs }: { keepPlaceMs?: number } = {}) {
  const router = createRouter();
  const checkToken = () => ({ ok: false, reason: 'INVALID_TOKEN' }) as const;
  const server = createHttpServer({ certificate: ensureCertificate(), router, checkToken });
  const signingKey = randomBytes(32);
  const rooms = createMediaRooms({ server, router, signingKey, keepPlaceMs });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    ...rooms,
    host,
    close() {
      rooms.end();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
