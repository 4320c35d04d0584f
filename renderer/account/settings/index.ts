export { AccountScreen } from './AccountScreen';
export { LanguageSelectScreen } from './LanguageSelectScreen';
export { MessageTranslationSettingsScreen } from './MessageTranslationSettingsScreen';
export { OriginalVoiceSettingsScreen } from './OriginalVoiceSettingsScreen';
