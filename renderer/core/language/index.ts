import { followLanguageOfOtherWindows } from './appLanguage';
import { initI18n } from './initI18n';

export { ALL_LANGUAGES } from '../constants';
export { changeAppLanguage, currentUiLanguage, ensureLanguageLoaded } from './appLanguage';
export { DEFAULT_LANGUAGE } from './catalogues';
export { readSavedLanguage } from './initI18n';

/** Nothing is shown before it, whether it succeeds or fails. */
export const i18nReady = initI18n();

followLanguageOfOtherWindows();

export { isolateText } from './isolateLatin';
