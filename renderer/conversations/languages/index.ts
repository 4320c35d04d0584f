export { isLongEnough, languageDetection } from './languageDetection';
export { retryWhileEngineBusy } from './retryWhileEngineBusy';
export { senderPreferredLanguage } from './senderPreferredLanguage';
export { getAutoTranslateTarget, setPreferredLanguageGetter } from './targetLanguage';
export { translationService } from './translationService';
export { isFailedTranslation, pickTranslation } from './translations';
