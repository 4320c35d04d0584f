import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdirSync } from 'node:fs';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';

/** A screen that nobody sees, with a window manager. */
export interface VirtualDisplay {
  /** As in the environment variable `DISPLAY`. */
  readonly name: string;
  /** Resolves when its programs have ended. */
  close(): Promise<void>;
}

const SOCKET_FOLDER = '/tmp/.X11-unix';
const SCREEN = '1920x1080x24';

/** Rejects with a message that names the program which is missing or doesn't start. */
export async function startVirtualDisplay(): Promise<VirtualDisplay> {
  makeSocketFolder();
  const server = spawnKept('Xvfb', '-displayfd', '3', '-screen', '0', SCREEN, '-nolisten', 'tcp');
  // The server chooses a free number, and tells it once it takes connections.
  const number = (await text(server.stdio[3] as Readable)).trim();
  if (!number) {
    server.stdin?.end();
    await ended(server);
    throw new Error(
      server.exitCode === NOT_FOUND ? 'Xvfb is not installed' : 'Xvfb does not start',
    );
  }

  const name = `:${number}`;
  // It ends by itself together with the server.
  const manager = spawn('openbox', ['--sm-disable'], {
    env: { ...process.env, DISPLAY: name },
    stdio: 'ignore',
    detached: true,
  });
  async function close(): Promise<void> {
    server.stdin?.end();
    await Promise.all([ended(server), ended(manager)]);
  }
  try {
    await once(manager, 'spawn');
  } catch {
    await close();
    throw new Error('openbox is not installed');
  }
  return { name, close };
}

/** What a shell answers for a program that it doesn't find. */
const NOT_FOUND = 127;

/**
 * Reads a line that never comes: its input ends when this process does, even when it is killed, and
 * then the program is ended too.
 */
const KEEPER = `
command -v "$1" >/dev/null || exit ${NOT_FOUND}
"$@" &
exec 3>&-
read -r line
kill $!
wait`;

/** A process group of its own keeps Ctrl+C in a terminal from ending the display before the windows. */
function spawnKept(...command: string[]): ChildProcess {
  return spawn('/bin/sh', ['-c', KEEPER, 'sh', ...command], {
    stdio: ['pipe', 'ignore', 'ignore', 'pipe'],
    detached: true,
  });
}

async function ended(child: ChildProcess): Promise<void> {
  const isRunning = child.pid !== undefined && child.exitCode === null && child.signalCode === null;
  if (isRunning) await once(child, 'exit');
}

/** Only root's server makes the folder itself. */
function makeSocketFolder(): void {
  try {
    mkdirSync(SOCKET_FOLDER);
    chmodSync(SOCKET_FOLDER, 0o1777);
  } catch {
    // it is there already
  }
}
