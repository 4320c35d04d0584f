export { GuestsTranslationPanel, type GuestsTranslationPanelProps } from './GuestsTranslationPanel';
export { SpokenLanguagePrompt, type SpokenLanguagePromptProps } from './SpokenLanguagePrompt';
export { SubtitlesSection, type SubtitlesSectionProps } from './SubtitlesSection';
export { TranslationPanel, type TranslationPanelProps } from './TranslationPanel';
