export { hasWords, languageDetection } from './languageDetection';
export { retryWhileEngineBusy } from './retryWhileEngineBusy';
export {
  forgetSenderLanguage,
  knownSenderLanguage,
  senderPreferredLanguage,
} from './senderPreferredLanguage';
export { getAutoTranslateTarget, setPreferredLanguageGetter } from './targetLanguage';
export { type Translation, translationService } from './translationService';
export { isFailedTranslation, pickTranslation } from './translations';
