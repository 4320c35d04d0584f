import { Window } from 'happy-dom';
import { Agent, fetch } from 'undici';
import { vi } from 'vitest';
import { type RuntimeSettings, SETTINGS_META_NAME } from '../bridge';
import type { TestService, TestUser } from '../service/testing';

/**
 * Makes this process the page of somebody's window: what it imports from now on speaks to the
 * service.
 */
export function openServicePage(
  { origin, certificate }: TestService,
  identityProvider: Partial<RuntimeSettings['identityProvider']> = {},
) {
  // The engine trusts the service's certificate; Node.js has to be told.
  const agent = new Agent({ connect: { ca: certificate } });
  vi.stubGlobal('fetch', async (address: string, { body, headers, ...options }: RequestInit) => {
    const content = new Response(body, { headers });
    return fetch(address, {
      ...(options as object),
      headers: Object.fromEntries(content.headers),
      body: body ? await content.arrayBuffer() : undefined,
      dispatcher: agent,
    });
  });
  vi.doMock('socket.io-client', async (importOriginal) => {
    const client = await importOriginal<typeof import('socket.io-client')>();
    const io = (address: string, options: object) =>
      client.io(address, { ...options, ca: certificate });
    return { ...client, io };
  });

  const page = new Window();
  const settings = page.document.createElement('meta');
  settings.name = SETTINGS_META_NAME;
  settings.content = JSON.stringify({ apiOrigin: origin, identityProvider, sites: {} });
  page.document.head.append(settings);
  vi.stubGlobal('document', page.document);
  vi.stubGlobal('localStorage', page.localStorage);
  vi.stubGlobal('navigator', page.navigator);
  vi.stubGlobal('window', new EventTarget());

  return {
    /** As after the start of a window whose session was restored, with a database of its own. */
    async signIn({ id, username, token }: TestUser) {
      const { openStore } = await import('./store/openStore');
      const store = openStore();
      // No other window comes or goes here.
      const never = () => () => {};
      vi.stubGlobal('desktopApi', {
        ...Reflect.get(globalThis, 'desktopApi'),
        onPresenciaEscondida: never,
        onPresenciaDelante: never,
        callWindow: { onCallWindowClosed: never },
        meetingWindow: { onWindowClosed: never },
      });
      const { AUTH_TOKEN_KEY, USER_DATA_KEY } = await import('../renderer/core/constants');
      const { markTokenRestored } = await import('../renderer/core/session');
      const { storage } = await import('../renderer/core/storage');
      storage.setItem(AUTH_TOKEN_KEY, token);
      storage.setObject(USER_DATA_KEY, { id, username });
      markTokenRestored();
      await store.signIn(id);
      return store;
    },

    close: () => agent.destroy(),
  };
}
