/*
 * Holds how loud the others' own voices and the translations are, starting from the stored
 * settings. A change of either takes the same path: rounded to a step, clamped, put into the
 * state, handed to the subscription if there is one, and stored last, so that a store that throws
 * can't keep the change from being heard.
 */
import { useState } from 'react';
import { logger } from '../../../core/log';
import {
  clampOriginalVoiceVolume,
  clampTranslationVolume,
  volumeSettingsService,
} from '../../../core/volumes';
import type { TrackSubscription } from '../../../rooms';

/** In percent. */
const STEP = 5;

/** How loud the others are and their translations, here and in the calls to come. */
export function useGroupCallVolumes(subscription: TrackSubscription | null) {
  const [originalVoiceSettings, setOriginalVoice] = useState(() =>
    volumeSettingsService.loadOriginalVoiceSettings(),
  );
  const [translationVolumeSettings, setTranslationVolume] = useState(() =>
    volumeSettingsService.loadTranslationVolumeSettings(),
  );
  return {
    originalVoiceSettings,
    translationVolumeSettings,
    handleOriginalVoiceVolumeChange(percent: number) {
      // Clamped after rounding, so that the limits have the last word.
      const volumePercent = clampOriginalVoiceVolume(toStep(percent));
      setOriginalVoice({ ...originalVoiceSettings, volumePercent });
      subscription?.updateOriginalVoiceVolume(volumePercent);
      keep(() => volumeSettingsService.updateOriginalVoiceVolume(volumePercent));
    },
    handleTranslationVolumeChange(percent: number) {
      const volumePercent = clampTranslationVolume(toStep(percent));
      setTranslationVolume({ volumePercent });
      subscription?.updateTranslationVolume(volumePercent);
      keep(() => volumeSettingsService.updateTranslationVolume(volumePercent));
    },
  };
}

function toStep(percent: number): number {
  // To the nearest multiple of STEP: 52 is 10.4 steps and becomes 50, 53 is 10.6 steps and becomes
  // 55.
  return Math.round(percent / STEP) * STEP;
}

/** This call is as loud as it was made, also where nothing can be kept. */
function keep(store: () => void): void {
  try {
    store();
  } catch (error) {
    logger.audio.warn('[GroupCall] El volumen no se pudo guardar:', error);
  }
}
