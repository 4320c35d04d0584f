import type { AddressInfo } from 'node:net';
import { addAccountCalls } from './accounts';
import { ensureCertificate } from './certificate';
import { addConfigurationCalls } from './configuration';
import { openData } from './data';
import { createHttpServer, createRouter } from './http';
import { addIdentityCalls, createIdentityProvider } from './identityProvider';
import { createPeople } from './people';
import { addPictureCalls, createPictures } from './pictures';
import { createSignIn } from './signIn';
import { createPresenceBook, createSockets, serveCallsSocket } from './sockets';
import { createTokens } from './tokens';

export interface ServiceOptions {
  /** Where the data file lies. */
  dataFolder: string;
  /** 0 takes a free one. */
  port: number;
  /** Whether new accounts find people, a group and a conversation; they do unless told otherwise. */
  sampleWorld?: boolean;
  /** Whether the messaging socket resumes its state after a short break. */
  recovery?: boolean;
  confirmEmailAfterMs?: number;
  tokenLifetimeSeconds?: number;
}

export type Service = Awaited<ReturnType<typeof startService>>;

const CONFIRM_EMAIL_AFTER_MS = 4000;
const TOKEN_LIFETIME_SECONDS = 90 * 24 * 3600;
/** Long enough for the notice to leave before the connections end. */
const DRAIN_TIME_MS = 100;

export async function startService(options: ServiceOptions) {
  const data = openData(options.dataFolder);
  const { users, sessions, contacts } = data;
  const tokens = createTokens({
    signingKey: data.signingKey,
    lifetimeSeconds: options.tokenLifetimeSeconds ?? TOKEN_LIFETIME_SECONDS,
    users,
    sessions,
  });
  const router = createRouter();
  const server = createHttpServer({
    certificate: ensureCertificate(),
    router,
    checkToken: tokens.check,
  });
  const sockets = createSockets({ server, tokens, recovery: options.recovery ?? true });
  const { events } = sockets;

  let origin = '';
  const pictures = createPictures(data.pictures, () => origin);
  const presence = createPresenceBook((userId, { isOnline, active }) => {
    if (!isOnline) users.update(userId, { last_seen_at: Date.now() });
    events.calls(contacts.acquaintances(userId), 'user_status_changed', {
      user_id: userId,
      username: users.byId(userId)?.username ?? '',
      is_online: isOnline,
      active,
    });
  });
  const people = createPeople({ users, contacts, pictures, presence, events });
  const signIn = createSignIn({ sessions, tokens, events });
  const identityProvider = createIdentityProvider(data.signingKey);

  addConfigurationCalls(router);
  addIdentityCalls(router, identityProvider);
  addAccountCalls(router, {
    users,
    tokens,
    signIn,
    identityProvider,
    people,
    pictures,
    confirmEmailAfterMs: options.confirmEmailAfterMs ?? CONFIRM_EMAIL_AFTER_MS,
    welcome: () => {},
  });
  addPictureCalls(router, { store: data.pictures, pictures, users, people });
  serveCallsSocket(sockets, {
    users,
    presence,
    onlineFor: (userId) =>
      contacts
        .acquaintances(userId)
        .filter((id) => presence.of(id).isOnline)
        .map((id) => ({ id, active: presence.of(id).active })),
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  origin = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    origin,
    drain: sockets.drain,
    async close(): Promise<void> {
      sockets.drain({ retry_after_ms: 1000 });
      await new Promise((resolve) => setTimeout(resolve, DRAIN_TIME_MS));
      await sockets.close();
      data.close();
    },
  };
}
