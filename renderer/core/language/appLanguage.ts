import i18next from 'i18next';
import { latestOnly } from '../answers';
import { LANGUAGE_KEY, storage } from '../storage';
import { hasCatalogue } from './catalogues';
import { addCatalogue, loadCatalogue } from './initI18n';

/** Whether there are texts in this language. */
export async function ensureLanguageLoaded(code: string): Promise<boolean> {
  if (i18next.hasResourceBundle(code, 'translation')) return true;
  const catalogue = hasCatalogue(code) ? await loadCatalogue(code) : undefined;
  if (!catalogue) return false;
  addCatalogue(i18next, code, catalogue);
  return true;
}

/** The texts of a language that was chosen before may come later. */
const choice = latestOnly();

/** Changes the language of all windows, and of those to come. Without texts in it nothing changes. */
export async function changeAppLanguage(code: string): Promise<void> {
  try {
    const hasTexts = await choice.run(() => ensureLanguageLoaded(code));
    if (!hasTexts.current) return;
    if (!hasTexts.value) {
      console.warn(`[i18n] Idioma no disponible: ${code}`);
      return;
    }
    storage.setItem(LANGUAGE_KEY, code);
    await i18next.changeLanguage(code);
  } catch (error) {
    console.error('[i18n] No se pudo cambiar de idioma:', error);
  }
}

export function currentUiLanguage(): string {
  return i18next.language;
}

export function followLanguageOfOtherWindows(): void {
  window.addEventListener('storage', async ({ key, newValue }) => {
    if (key !== LANGUAGE_KEY || !newValue || newValue === i18next.language) return;
    if (await ensureLanguageLoaded(newValue)) await i18next.changeLanguage(newValue);
  });
}
