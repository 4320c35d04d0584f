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
