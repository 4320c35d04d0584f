export { GuestsTranslationPanel } from './GuestsTranslationPanel';
export { SpokenLanguagePrompt } from './SpokenLanguagePrompt';
export { SubtitlesSection } from './SubtitlesSection';
export { TranslationPanel, type TranslationPanelProps } from './TranslationPanel';
