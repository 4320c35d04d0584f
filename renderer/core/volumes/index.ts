export {
  clampOriginalVoiceVolume,
  clampTranslationVolume,
  ORIGINAL_VOICE_VOLUME_LIMITS,
  TRANSLATION_VOLUME_LIMITS,
} from './volumeLimits';
export {
  type OriginalVoiceSettings,
  type TranslationVolumeSettings,
  VolumeSettingsService,
  volumeSettingsService,
} from './volumeSettings';
