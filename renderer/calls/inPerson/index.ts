export { LocalTranslationScreen } from './LocalTranslationScreen';
