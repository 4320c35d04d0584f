import { connect, type Socket } from 'node:net';
import { expect, it } from 'vitest';
import { ensureCertificate } from './certificate';
import { openPlainDoor } from './plainDoor';
import { createRouter } from './router';
import { createHttpServer } from './server';

it('outlives whoever asks for a web socket and breaks off', async () => {
  const checkToken = () => ({ ok: false, reason: 'INVALID_TOKEN' }) as const;
  const certificate = ensureCertificate();
  const server = createHttpServer({ certificate, router: createRouter(), checkToken });
  const door = await openPlainDoor(server, 0);
  const asked = new Promise<Socket>((resolve) => {
    server.once('upgrade', (_request, line) => resolve(line as Socket));
  });
  const visitor = connect(Number(new URL(`http://${door.host}`).port), '127.0.0.1');
  const wish = ['GET / HTTP/1.1', 'Host: here', 'Connection: Upgrade', 'Upgrade: websocket'];
  visitor.write(`${wish.join('\r\n')}\r\n\r\n`);
  const line = await asked;
  const isBroken = new Promise((resolve) => line.once('close', resolve));
  visitor.resetAndDestroy();
  expect(await isBroken).toBe(true);
  await door.close();
});
