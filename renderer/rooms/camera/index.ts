export { BackgroundEffectPicker, type BackgroundEffectPickerProps } from './BackgroundEffectPicker';
export type { BackgroundEffect } from './backgroundEffects';
export { useVideoEffects, type VideoEffects } from './useVideoEffects';
