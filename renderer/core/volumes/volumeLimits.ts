/** In percent. A translation can't be silenced: its listener would hear nothing at all. */
export const TRANSLATION_VOLUME_LIMITS = { min: 5, max: 100 };
/** In percent. The original voice stays below the translation that it accompanies. */
export const ORIGINAL_VOICE_VOLUME_LIMITS = { min: 0, max: 50 };

export function clampTranslationVolume(percent: number): number {
  return clamp(percent, TRANSLATION_VOLUME_LIMITS);
}

export function clampOriginalVoiceVolume(percent: number): number {
  return clamp(percent, ORIGINAL_VOICE_VOLUME_LIMITS);
}

function clamp(percent: number, { min, max }: { min: number; max: number }): number {
  return Math.min(max, Math.max(min, Math.round(percent)));
}
