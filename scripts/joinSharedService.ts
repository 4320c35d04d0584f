import { type ChildProcess, spawn } from 'node:child_process';
import { closeSync, mkdirSync, openSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const localFolder = join(root, '.local');

/** Where the running service can be joined. Relative, because such a path may have 107 bytes only. */
export const JOIN_SOCKET = join('.local', 'service.sock');

/** Long enough for a first start, which makes the certificate and the sample world. */
const START_LIMIT_MS = 60_000;
const RETRY_MS = 50;

export interface JoinedService {
  origin: string;
  /** The service ends when the last one that joined it has left or died. */
  leave(): void;
}

/** Joins the local service of this checkout, and starts it when it is not running. */
export async function joinSharedService(): Promise<JoinedService> {
  process.chdir(root);
  const giveUpAt = Date.now() + START_LIMIT_MS;
  let service: ChildProcess | undefined;
  // One that finds another already there ends as well, but without a failure.
  while (!service?.exitCode && Date.now() < giveUpAt) {
    const socket = await connectTo(JOIN_SOCKET);
    if (socket) {
      const origin = await firstLine(socket);
      if (origin) return { origin, leave: () => socket.destroy() };
    } else {
      service ??= startService();
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
  throw new Error(`The local service did not start; see ${join('.local', 'service.log')}.`);
}

function startService(): ChildProcess {
  mkdirSync(localFolder, { recursive: true });
  const log = openSync(join(localFolder, 'service.log'), 'a');
  const service = spawn(process.execPath, [join(root, 'build', 'sharedService.js')], {
    cwd: root,
    detached: true,
    stdio: ['ignore', log, log],
  });
  service.unref();
  closeSync(log);
  return service;
}

function connectTo(path: string): Promise<Socket | undefined> {
  return new Promise((resolve) => {
    const socket = connect(path);
    socket.once('connect', () => resolve(socket));
    socket.once('error', () => resolve(undefined));
  });
}

/** Empty when the service went away before it was ready. */
function firstLine(socket: Socket): Promise<string> {
  return new Promise((resolve) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', (chunk: string) => {
      text += chunk;
      if (text.includes('\n')) resolve(text.slice(0, text.indexOf('\n')));
    });
    socket.on('error', () => resolve(''));
    socket.on('close', () => resolve(''));
  });
}
