export { hasWords, languageDetection } from './languageDetection';
export { retryWhileEngineBusy } from './retryWhileEngineBusy';
export { getAutoTranslateTarget, setPreferredLanguageGetter } from './targetLanguage';
export { type Translation, translationService } from './translationService';
export { isFailedTranslation, pickTranslation } from './translations';
export { forgetWriterLanguage, knownWriterLanguage, writerLanguage } from './writerLanguage';
