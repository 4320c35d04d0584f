import i18next from 'i18next';
import { create } from 'zustand';
import { ALL_LANGUAGES, API_CONFIGURATION, type Language } from '../constants';
import { changeAppLanguage } from '../language';
import { logger } from '../log';
import { asRecord, timedFetch } from '../net';
import { LANGUAGE_KEY, storage } from '../storage';

interface ConfigurationEntry {
  key: string;
  value: unknown;
}

export interface ServerConfiguration {
  /** Until the first answer or failure. */
  isLoading: boolean;
  isError: boolean;
  errorMessage: string | null;
  /** Those that the service offers, in the order of the pickers; none before the first answer. */
  availableLanguages: Language[];
  /** The offered languages as the service names them, by their codes. */
  losIdiomasDelServidor: Record<string, { name?: string }> | null;
  configs: ConfigurationEntry[];
}

/** What the service offers to this version of the application. All providers of a window share it. */
export const serverConfiguration = create<ServerConfiguration>()(() => ({
  isLoading: true,
  isError: false,
  errorMessage: null,
  availableLanguages: [],
  losIdiomasDelServidor: null,
  configs: [],
}));

let request: Promise<void> | undefined;
let isLanguageChecked = false;

/** Asks once for each window, and again only after a failure. */
export function loadConfiguration(): Promise<void> {
  if (!request) {
    const isLatest = () => request === thisRequest;
    const thisRequest: Promise<void> = fetchConfiguration().then(
      (answer) => (isLatest() ? apply(answer) : undefined),
      (error) => (isLatest() ? fail(error) : undefined),
    );
    request = thisRequest;
    serverConfiguration.setState({ isLoading: true, isError: false, errorMessage: null });
  }
  return request;
}

export function reloadConfiguration(): Promise<void> {
  request = undefined;
  isLanguageChecked = false;
  return loadConfiguration();
}

async function fetchConfiguration(): Promise<unknown> {
  const response = await timedFetch(API_CONFIGURATION, {
    headers: { 'Content-Type': 'application/json' },
    credentials: 'omit',
  });
  if (!response.ok) throw new Error(`HTTP error! status: ${response.status}`);
  return response.json();
}

async function apply(answer: unknown): Promise<void> {
  if (answer) {
    const { languages, configs } = asRecord(answer);
    const losIdiomasDelServidor = asRecord(languages) as Record<string, { name?: string }>;
    const availableLanguages = ALL_LANGUAGES.filter(({ code }) =>
      Object.hasOwn(losIdiomasDelServidor, code),
    );
    serverConfiguration.setState({
      availableLanguages,
      losIdiomasDelServidor,
      configs: Array.isArray(configs) ? configs : [],
    });
    await leaveUnofferedLanguage(availableLanguages);
  } else {
    logger.diagnostics.warn('[AppConfig] No config data received');
  }
  serverConfiguration.setState({ isLoading: false });
}

function fail(error: unknown): void {
  request = undefined;
  const errorMessage = (error instanceof Error && error.message) || 'Unknown error';
  logger.diagnostics.error('[AppConfig] Error fetching config:', errorMessage);
  serverConfiguration.setState({ isLoading: false, isError: true, errorMessage });
}

/** A UI in a language that the service doesn't offer would not match what people read in it. */
async function leaveUnofferedLanguage(offered: Language[]): Promise<void> {
  if (isLanguageChecked) return;
  isLanguageChecked = true;
  const current = storage.getItem(LANGUAGE_KEY) ?? i18next.language;
  const chosen = offered.find(({ code }) => code === 'en') ?? offered[0];
  if (!chosen || offered.some(({ code }) => code === current)) return;
  logger.diagnostics.warn(
    `[AppConfig] Language '${current}' not available. Switching to '${chosen.code}'`,
  );
  await changeAppLanguage(chosen.code);
}
