import { homedir } from 'node:os';
import { join } from 'node:path';
import type { RuntimeSettings } from '../bridge';
import type { MainSettings } from './start';

/** What is built into an installation, apart from its version. */
export type BuiltSettings = Omit<RuntimeSettings, 'version'> &
  Omit<MainSettings, 'identityProvider'> & {
    /** Base64 of the public key (SPKI) whose owner signs the releases, empty for no updates. */
    updateKey: string;
  };

export type Settings = RuntimeSettings & MainSettings;

/** `apiOrigin` names another service than the one that was built in. */
export function settingsFor(
  built: BuiltSettings,
  version: string,
  apiOrigin: string | undefined,
): Settings {
  if (!apiOrigin) return { ...built, version };
  const { origin, protocol, host, hostname } = new URL(apiOrigin);
  const settings: Settings = {
    ...built,
    version,
    apiOrigin: origin,
    jobs: { protocol: `${protocol}//`, host, domain: hostname },
  };
  if (!isOnThisComputer(origin)) return settings;
  // A local service also plays the identity provider and serves the join links.
  return {
    ...settings,
    identityProvider: {
      ...built.identityProvider,
      authorizationEndpoint: `${origin}/identity/authorize`,
      tokenEndpoint: `${origin}/identity/token`,
    },
    sites: { ...built.sites, meetings: origin },
  };
}

export function isOnThisComputer(address: string): boolean {
  const { hostname } = new URL(address);
  return hostname === 'localhost' || hostname === '127.0.0.1' || hostname === '[::1]';
}

/**
 * A checkout keeps its data to itself: it talks to another service than the installed application, which
 * would end that one's session and learn its token.
 */
export function userDataFolder(env: NodeJS.ProcessEnv, checkout: string | null): string {
  if (env.TAVIO_USER_DATA) return env.TAVIO_USER_DATA;
  if (checkout !== null) return join(checkout, '.local', 'user-data');
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Tavio');
}
