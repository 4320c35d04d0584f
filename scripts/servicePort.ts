import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

const FIRST_PORT = 47_800;
/** The service that had it a moment ago may still be ending. */
const PATIENCE_MS = 3000;

/**
 * The port for this checkout's service. Addresses of pictures and files that were stored hold it, so it
 * is written down and stays the same, unless somebody else has it: another checkout on this computer.
 */
export async function choosePort(file: string, patienceMs = PATIENCE_MS): Promise<number> {
  const usual = existsSync(file) ? Number(readFileSync(file, 'utf8')) : FIRST_PORT;
  const giveUpAtMs = performance.now() + patienceMs;
  let port = await tryPort(usual);
  while (!port && performance.now() < giveUpAtMs) {
    await wait(100);
    port = await tryPort(usual);
  }
  port ??= (await tryPort(0)) ?? 0;
  writeFileSync(file, String(port));
  return port;
}

/** The port if it is free, or any free one for 0. */
function tryPort(port: number): Promise<number | undefined> {
  return new Promise((resolve) => {
    const server = createServer();
    server.once('error', () => resolve(undefined));
    server.listen(port, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => resolve(typeof address === 'object' ? address?.port : undefined));
    });
  });
}
