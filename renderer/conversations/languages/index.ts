export { type DetectedLanguage, LanguageDetection, languageDetection } from './languageDetection';
export { retryWhileEngineBusy } from './retryWhileEngineBusy';
export { senderPreferredLanguage } from './senderPreferredLanguage';
export { getAutoTranslateTarget, setPreferredLanguageGetter } from './targetLanguage';
export { type TextToTranslate, TranslationService, translationService } from './translationService';
export { isFailedTranslation, pickTranslation } from './translations';
