import { followLanguageOfOtherWindows } from './appLanguage';
import { initI18n } from './initI18n';

export { changeAppLanguage, currentUiLanguage, ensureLanguageLoaded } from './appLanguage';
export { DEFAULT_LANGUAGE } from './catalogues';
export { readSavedLanguage } from './initI18n';
export { isolateText } from './isolateLatin';

/** Nothing is shown before it, whether it succeeds or fails. */
export const i18nReady = initI18n();

followLanguageOfOtherWindows();
