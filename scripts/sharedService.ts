import { rmSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { startService } from '../service';
import { JOIN_SOCKET } from './joinSharedService';
import { choosePort } from './servicePort';

/** Time for a restart of Tavio to join again. */
const LAST_ONE_LEFT_MS = 1500;

/** Serves everyone who runs Tavio from this checkout, as long as one of them is there. */
const members = new Set<Socket>();
let ready: string | undefined;

const door = createServer((member) => {
  members.add(member);
  if (ready) member.write(ready);
  member.on('error', () => undefined);
  member.resume();
  member.on('close', () => {
    members.delete(member);
    setTimeout(endWhenAlone, LAST_ONE_LEFT_MS);
  });
});

door.on('error', async (error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error;
  // Either another service was quicker, or a killed one left its socket behind.
  if (await isAnswered()) process.exit(0);
  rmSync(JOIN_SOCKET, { force: true });
  door.listen(JOIN_SOCKET);
});
door.listen(JOIN_SOCKET, async () => {
  const port = await choosePort(join('.local', 'service.port'));
  const service = await startService({
    port,
    dataFolder: join('.local', 'service'),
    guestPageFolder: 'dist',
  });
  ready = `${service.origin}\n`;
  for (const member of members) member.write(ready);
  process.on('SIGTERM', end);
  setTimeout(endWhenAlone, 10 * LAST_ONE_LEFT_MS);

  function end() {
    door.close();
    service.close().finally(() => process.exit(0));
  }
  endService = end;
});

let endService = (): void => process.exit(0);

function endWhenAlone(): void {
  if (members.size === 0) endService();
}

function isAnswered(): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = connect(JOIN_SOCKET);
    probe.once('connect', () => {
      probe.destroy();
      resolve(true);
    });
    probe.once('error', () => resolve(false));
  });
}
