import i18next, { type i18n as I18n } from 'i18next';
import { initReactI18next } from 'react-i18next';
import { withinTime } from '../helpers';
import { LANGUAGE_KEY, storage } from '../storage';
import { type Catalogue, catalogueLoaders, DEFAULT_LANGUAGE, hasCatalogue } from './catalogues';
import { latinIsolator } from './isolateLatin';

/** The longest that the first screen waits for its texts. */
export const LANGUAGE_START_TIMEOUT_MS = 8000;

/** Starts the UI's language with the texts that come in time, and adds the others when they come. */
export async function initI18n(i18n: I18n = i18next): Promise<void> {
  const saved = readSavedLanguage();
  const language = hasCatalogue(saved) ? saved : DEFAULT_LANGUAGE;
  const resources: Record<string, { translation: Catalogue }> = {};
  let take = (code: string, translation: Catalogue) => {
    resources[code] = { translation };
  };

  const loads = [...new Set([language, DEFAULT_LANGUAGE])].map(async (code) => {
    const catalogue = await loadCatalogue(code);
    if (catalogue) take(code, catalogue);
  });
  await withinTime(Promise.all(loads), LANGUAGE_START_TIMEOUT_MS).catch(() => {});

  const late: [code: string, catalogue: Catalogue][] = [];
  take = (...entry) => late.push(entry);
  await i18n
    .use(initReactI18next)
    .use(latinIsolator)
    .init({
      resources,
      lng: language,
      fallbackLng: DEFAULT_LANGUAGE,
      interpolation: { escapeValue: false },
      postProcess: latinIsolator.name,
      react: { useSuspense: false },
    });

  take = (code, catalogue) => {
    addCatalogue(i18n, code, catalogue);
    // Has the screens drawn again: also the fallback's texts may be the only ones there are.
    void i18n.changeLanguage(i18n.language);
  };
  for (const entry of late) take(...entry);
}

export function readSavedLanguage(): string {
  return storage.getItem(LANGUAGE_KEY) || DEFAULT_LANGUAGE;
}

export async function loadCatalogue(code: string): Promise<Catalogue | undefined> {
  const load = async () => catalogueLoaders[code]?.();
  try {
    // The first answer may be lost in a sleep.
    return await load().catch(load);
  } catch (error) {
    console.error(`[i18n] No se pudo cargar el idioma ${code}:`, error);
    return undefined;
  }
}

export function addCatalogue(i18n: I18n, code: string, catalogue: Catalogue): void {
  i18n.addResourceBundle(code, 'translation', catalogue, true, true);
}
