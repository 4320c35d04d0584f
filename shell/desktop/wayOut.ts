import { createSocket } from 'node:dgram';
import { BlockList } from 'node:net';
import type { Remover } from '../desktopShell';

const LOOK_EVERY_MS = 1000;

/**
 * Addresses for documentation are nobody's, and nothing is sent there. The second half of an IPv6 address
 * changes every day by itself, while all that is open goes on.
 */
const FAMILIES = [
  { family: 'ipv4', socket: 'udp4', outside: '192.0.2.1', networkBits: 32 },
  { family: 'ipv6', socket: 'udp6', outside: '2001:db8::1', networkBits: 64 },
] as const;

type Family = (typeof FAMILIES)[number];
/** With which address of each family this computer would send; empty where there is no way. */
type WayOut = readonly string[];

/**
 * Tells when this computer goes out by another network than before. All that was open is dead then, and
 * where the new way was there before the old one went, nothing else says so.
 */
export function followWayOut(tell: () => void, look = findWayOut): Remover {
  let known: WayOut = [];
  const timer = setInterval(async () => {
    const now = await look();
    // Without a way there is no other one yet: the same may come back, with all that is open.
    if (!now.some(Boolean)) return;
    const isOther = FAMILIES.some((family, at) => {
      const before = known[at];
      return before && !isSameNetwork(family, before, now[at]);
    });
    known = now;
    if (isOther) tell();
  }, LOOK_EVERY_MS);
  timer.unref();
  return () => clearInterval(timer);
}

function findWayOut(): Promise<WayOut> {
  return Promise.all(FAMILIES.map(({ socket, outside }) => findOwnAddress(socket, outside)));
}

/** The system chooses the way as soon as a socket has a destination. Empty where it knows none. */
export function findOwnAddress(type: Family['socket'], destination: string): Promise<string> {
  return new Promise((resolve) => {
    const socket = createSocket(type);
    const end = (address: string) => {
      resolve(address);
      socket.close();
    };
    // Where a family is switched off, there isn't even a socket.
    socket.once('error', () => end(''));
    socket.connect(9, destination, (error?: Error) => end(error ? '' : socket.address().address));
  });
}

function isSameNetwork({ family, networkBits }: Family, one: string, other = ''): boolean {
  const network = new BlockList();
  network.addSubnet(one, networkBits, family);
  return other !== '' && network.check(other, family);
}
