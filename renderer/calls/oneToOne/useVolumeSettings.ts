import { useState } from 'react';
import { logger } from '../../core/log';
import {
  clampOriginalVoiceVolume,
  clampTranslationVolume,
  volumeSettingsService,
} from '../../core/volumes';

/** How loud this call is. It begins as the person's settings say, and changes none of them. */
export function useVolumeSettings(tag: string) {
  const [originalVoiceSettings, setOriginalVoice] = useState(() =>
    volumeSettingsService.loadOriginalVoiceSettings(),
  );
  const [translationVolumeSettings, setTranslationVolume] = useState(() =>
    volumeSettingsService.loadTranslationVolumeSettings(),
  );
  const [silenciado, setSilenciado] = useState(false);

  return {
    originalVoiceSettings,
    translationVolumeSettings,
    silenciado,
    /** What the tracks of the call take: both at zero while the person has silenced everything. */
    heard: {
      originalVoiceSettings: silenciado
        ? { ...originalVoiceSettings, volumePercent: 0 }
        : originalVoiceSettings,
      translationVolumePercent: silenciado ? 0 : translationVolumeSettings.volumePercent,
    },
    alternarSilencio() {
      logger.audio.log(`[${tag}] Sonido entrante ${silenciado ? 'devuelto' : 'callado'}`);
      setSilenciado(!silenciado);
    },
    handleOriginalVoiceVolumeChange(percent: number) {
      const volumePercent = clampOriginalVoiceVolume(percent);
      setOriginalVoice({ ...originalVoiceSettings, volumePercent });
      setSilenciado(false);
    },
    handleTranslationVolumeChange(percent: number) {
      setTranslationVolume({ volumePercent: clampTranslationVolume(percent) });
      setSilenciado(false);
    },
  };
}
