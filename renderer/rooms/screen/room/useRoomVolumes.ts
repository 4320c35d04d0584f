import { useEffect, useRef, useState } from 'react';
import { logger } from '../../../core/log';
import {
  clampOriginalVoiceVolume,
  clampTranslationVolume,
  volumeSettingsService,
} from '../../../core/volumes';
import type { TrackSubscription } from '../../voices';

const SAVE_DELAY_MS = 400;

/** How loud the person hears translations and the voices under them, in this room and from then on. */
export function useRoomVolumes(
  subscription: TrackSubscription | null,
  /** For controls that move in steps. */
  { savesAtOnce = false } = {},
) {
  const [translationPercent, setTranslationPercent] = useState(
    () => volumeSettingsService.loadTranslationVolumeSettings().volumePercent,
  );
  const [originalVoice, setOriginalVoice] = useState(() =>
    volumeSettingsService.loadOriginalVoiceSettings(),
  );
  const delayMs = savesAtOnce ? 0 : SAVE_DELAY_MS;
  const saveTranslation = useDelayedSave(delayMs);
  const saveOriginal = useDelayedSave(delayMs);

  return {
    translationPercent,
    originalVoice,
    changeTranslation(wanted: number) {
      const percent = clampTranslationVolume(wanted);
      setTranslationPercent(percent);
      subscription?.updateTranslationVolume(percent);
      saveTranslation(() => volumeSettingsService.updateTranslationVolume(percent));
    },
    changeOriginalVoice(wanted: number) {
      const volumePercent = clampOriginalVoiceVolume(wanted);
      setOriginalVoice((before) => ({ ...before, volumePercent }));
      subscription?.updateOriginalVoiceVolume(volumePercent);
      saveOriginal(() => volumeSettingsService.updateOriginalVoiceVolume(volumePercent));
    },
    switchOriginalVoice(enabled: boolean) {
      setOriginalVoice((before) => ({ ...before, enabled }));
      subscription?.setOriginalVoiceEnabled(enabled);
      saveOrGoOn(() => volumeSettingsService.updateOriginalVoiceEnabled(enabled));
    },
  };
}

/** Once a slider rests: the latest save alone is made, and none after the screen has gone. */
function useDelayedSave(delayMs: number): (save: () => void) => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  return (save) => {
    clearTimeout(timer.current);
    if (delayMs === 0) saveOrGoOn(save);
    else timer.current = setTimeout(() => saveOrGoOn(save), delayMs);
  };
}

/** The room sounds as the person wants it, whether or not that can be kept. */
function saveOrGoOn(save: () => void): void {
  try {
    save();
  } catch (error) {
    logger.audio.warn('[Sala] El volumen no se pudo guardar:', error);
  }
}
