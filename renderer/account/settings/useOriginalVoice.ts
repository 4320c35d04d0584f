import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { ORIGINAL_VOICE_VOLUME_LIMITS, volumeSettingsService } from '../../core/volumes';

/** Here the voice gets no quieter: the switch is for those who don't want to hear it. */
export const ORIGINAL_VOICE_MIN_PERCENT = 10;
export const ORIGINAL_VOICE_MAX_PERCENT = ORIGINAL_VOICE_VOLUME_LIMITS.max;
const STEP_PERCENT = 10;

/** Whether and how loud people's own voices play under their translations. */
export function useOriginalVoice() {
  const { t } = useTranslation();
  const [settings, setSettings] = useState(readSettings);
  const { enabled, volumePercent } = settings;

  /** Shows what was stored, and nothing else. */
  function keep(store: () => void): void {
    try {
      store();
      setSettings(volumeSettingsService.loadOriginalVoiceSettings());
    } catch (error) {
      logger.audio.error('❌ Error guardando el ajuste:', error);
      showErrorNotice(t('common.errorSavingSetting'));
    }
  }

  const stepTo = (percent: number) => () => {
    const volume = Math.max(
      ORIGINAL_VOICE_MIN_PERCENT,
      Math.min(ORIGINAL_VOICE_MAX_PERCENT, percent),
    );
    keep(() => volumeSettingsService.updateOriginalVoiceVolume(volume));
  };

  return {
    enabled,
    volumePercent,
    setEnabled: (on: boolean) => keep(() => volumeSettingsService.updateOriginalVoiceEnabled(on)),
    /** Absent where it gets no quieter. */
    quieter:
      enabled && volumePercent > ORIGINAL_VOICE_MIN_PERCENT
        ? stepTo(volumePercent - STEP_PERCENT)
        : undefined,
    /** Absent where it gets no louder. */
    louder:
      enabled && volumePercent < ORIGINAL_VOICE_MAX_PERCENT
        ? stepTo(volumePercent + STEP_PERCENT)
        : undefined,
  };
}

function readSettings() {
  // Another window may have changed them.
  volumeSettingsService.clearOriginalVoiceCache();
  return volumeSettingsService.loadOriginalVoiceSettings();
}
