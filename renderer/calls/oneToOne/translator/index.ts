export { translationBotService } from './translationBotService';
export { useTranslationBotWait } from './useTranslationBotWait';
export { useVideoTranslationBot } from './useVideoTranslationBot';
