/*
 * Runs the media rooms on an HTTPS server of their own at a loopback port, and opens signalling
 * sockets to it as a client would. `startTestRooms` has to be awaited first, because `openLine`
 * takes its address from the result. A line stores each message that arrives and derives from the
 * messages who else is in the room. Its functions read that state at the moment of the call, so a
 * test has to wait for a message before it asks about it.
 */
import { randomBytes } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import {
  JoinRequest,
  type ParticipantInfo,
  ParticipantInfo_State,
  SignalRequest,
  SignalResponse,
  WrappedJoinRequest,
} from '@livekit/protocol';
import { WebSocket } from 'ws';
import { createHttpServer, createRouter, ensureCertificate, readCertificate } from '../http';
import { createMediaRooms } from './mediaRooms';

export type TestRooms = Awaited<ReturnType<typeof startTestRooms>>;

/** Media rooms with nothing around them. */
export async function startTestRooms({ keepPlaceMs }: { keepPlaceMs?: number } = {}) {
  const router = createRouter();
  const checkToken = () => ({ ok: false, reason: 'INVALID_TOKEN' }) as const;
  const server = createHttpServer({ certificate: ensureCertificate(), router, checkToken });
  // A new key for each start, handed back below because a caller couldn't learn it otherwise.
  const signingKey = randomBytes(32);
  const rooms = createMediaRooms({ server, router, signingKey, keepPlaceMs });
  // Port 0 lets the system pick a free one, so that servers of several tests don't collide. The
  // number is known only once the server listens, hence the wait before `address()`.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    ...rooms,
    host,
    signingKey,
    close() {
      // `server.close` calls back only when no connection is left, so open HTTP connections are
      // cut first instead of being waited for.
      rooms.end();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}

type Request = NonNullable<ConstructorParameters<typeof SignalRequest>[0]>['message'];

/** A client that only speaks, without any sound or picture. */
export function openLine(
  { host }: TestRooms,
  pass: string,
  joinRequest: ConstructorParameters<typeof JoinRequest>[0] = {},
) {
  const wrapped = new WrappedJoinRequest({ joinRequest: new JoinRequest(joinRequest).toBinary() });
  const query = new URLSearchParams({
    access_token: pass,
    join_request: Buffer.from(wrapped.toBinary()).toString('base64url'),
  });
  // Giving `ca` replaces the usual list of authorities: the connection is checked against this
  // certificate alone.
  const socket = new WebSocket(`wss://${host}/rtc/v1?${query}`, { ca: readCertificate() });
  const messages: SignalResponse['message'][] = [];
  const others = new Map<string, ParticipantInfo>();
  let own = '';

  // Each entry replaces what was known under its sid, so tracks that are gone vanish from `others`
  // too.
  function follow(participants: ParticipantInfo[]): void {
    for (const participant of participants) {
      if (participant.state === ParticipantInfo_State.DISCONNECTED) others.delete(participant.sid);
      else if (participant.sid !== own) others.set(participant.sid, participant);
    }
  }

  socket.on('message', (bytes: Buffer) => {
    const { message } = SignalResponse.fromBinary(bytes);
    messages.push(message);
    if (message.case === 'update') follow(message.value.participants);
    if (message.case !== 'join') return;
    // Has to be set before `follow` and before later updates, which could otherwise list the
    // client itself among the others.
    own = message.value.participant?.sid ?? '';
    follow(message.value.otherParticipants);
  });
  return {
    socket,
    messages,
    // A function, since the sid is empty until the join message has come.
    sid: () => own,
    /** The kinds of messages that have come so far. */
    heard: () => messages.map((message) => message.case),
    // `ws` throws if this is called while the socket is still connecting.
    say: (message: Request) => socket.send(new SignalRequest({ message }).toBinary()),
    /** Everybody else in the room with the names of their tracks. */
    others: () =>
      Object.fromEntries(
        [...others.values()].map(({ identity, tracks }) => [
          identity,
          tracks.map(({ name }) => name),
        ]),
      ),
  };
}
