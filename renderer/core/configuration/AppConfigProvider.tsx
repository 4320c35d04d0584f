import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react';
import type { Language } from '../constants';
import {
  loadConfiguration,
  reloadConfiguration,
  type ServerConfiguration,
  serverConfiguration,
} from './serverConfiguration';

export interface AppConfig extends ServerConfiguration {
  getConfigValue(key: string): unknown;
  hasConfigKey(key: string): boolean;
  /** Asks the service again. */
  retry(): Promise<void>;
}

export const AppConfigContext = createContext<AppConfig | null>(null);

export function AppConfigProvider({ children }: { children: ReactNode }) {
  const configuration = serverConfiguration();
  useEffect(() => void loadConfiguration(), []);
  const config = useMemo(() => toAppConfig(configuration), [configuration]);
  return <AppConfigContext value={config}>{children}</AppConfigContext>;
}

export function useAppConfig(): AppConfig {
  const config = useContext(AppConfigContext);
  if (!config) throw new Error('useAppConfig debe ser usado dentro de AppConfigProvider');
  return config;
}

export function useAvailableLanguages(): Language[] {
  return useAppConfig().availableLanguages;
}

function toAppConfig(configuration: ServerConfiguration): AppConfig {
  const entryOf = (key: string) => configuration.configs.find((entry) => entry.key === key);
  return {
    ...configuration,
    getConfigValue: (key) => entryOf(key)?.value,
    hasConfigKey: (key) => entryOf(key) !== undefined,
    retry: reloadConfiguration,
  };
}
