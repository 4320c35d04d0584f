export { BackgroundEffectPicker } from './BackgroundEffectPicker';
export type { BackgroundEffect } from './backgroundEffects';
export { useVideoEffects } from './useVideoEffects';
