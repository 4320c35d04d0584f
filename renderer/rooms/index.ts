import { create } from 'zustand';
import { storage } from '../core/storage';

export const VoiceFingerprintStore = create(() => ({
  fingerprints: [] as unknown[],
  error: null as string | null,
}));

export const volumeSettingsService = {
  olvidarLosAjustesDeQuienSeVa() {
    storage.removeItem('@original_voice_settings');
    storage.removeItem('@translation_volume_settings');
  },
};

export function clearMeetingChatDrafts(): void {}
export function clearMeetingFileInfoCache(): void {}
export function sweepExpiredEntries(): void {}
