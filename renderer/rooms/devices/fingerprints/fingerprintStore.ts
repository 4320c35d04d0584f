/*
 * Holds the fingerprints in one store that the screens share, and changes the list only after the
 * service has answered. Loading and creating note the account before they wait, and leave the list
 * alone if it has changed by then. A refusal to create, delete or set the default comes back as
 * null or false, with a text in `error` for the screen to show.
 */
import { create } from 'zustand';
import { logger } from '../../../core/log';
import { watchAccount } from '../../../store';
import { VoiceFingerprintService as service, type VoiceFingerprint } from './fingerprintService';

interface VoiceFingerprintState {
  fingerprints: VoiceFingerprint[];
  isLoading: boolean;
  isCreating: boolean;
  isSettingDefault: boolean;
  error: string | null;

  loadFingerprints(): Promise<void>;
  /** Null when it failed; `error` says why. */
  createFingerprint(recording: Blob, name: string): Promise<VoiceFingerprint | null>;
  deleteFingerprint(id: string): Promise<boolean>;
  setDefaultFingerprint(id: string): Promise<boolean>;
  /** The first one when none is marked. */
  getDefaultFingerprint(): VoiceFingerprint | undefined;
  getFingerprintById(id: string): VoiceFingerprint | undefined;
  getFingerprintWithEmbedding(id: string): Promise<VoiceFingerprint | null>;
  clearError(): void;
}

/** The person's own voice fingerprints. Answers for somebody who has signed out meanwhile are dropped. */
export const VoiceFingerprintStore = create<VoiceFingerprintState>()((set, get) => ({
  fingerprints: [],
  isLoading: false,
  isCreating: false,
  isSettingDefault: false,
  error: null,

  async loadFingerprints() {
    set({ isLoading: true, error: null });
    // Has to be called before the wait, to compare the account of the request with that of the
    // answer.
    const isSameAccount = watchAccount();
    const fingerprints = await service.getFingerprints();
    if (isSameAccount()) set({ fingerprints, isLoading: false });
  },

  async createFingerprint(recording, name) {
    set({ isCreating: true, error: null });
    const isSameAccount = watchAccount();
    try {
      const created = await service.createFingerprint(recording, name);
      if (!isSameAccount()) return null;
      // Read after the upload, so that changes made to the list meanwhile are kept.
      const { fingerprints } = get();
      // Worked out here whatever the answer said: the first fingerprint becomes the default, a
      // second one doesn't.
      const fingerprint = { ...created, isDefault: fingerprints.length === 0 };
      set({ fingerprints: [...fingerprints, fingerprint] });
      return fingerprint;
    } catch (error) {
      logger.audio.error('[VoiceFingerprintStore] Error creating fingerprint:', error);
      if (isSameAccount()) set({ error: messageOf(error) || 'Error creating fingerprint' });
      return null;
    } finally {
      set({ isCreating: false });
    }
  },

  async deleteFingerprint(id) {
    const isDeleted = await service.deleteFingerprint(id);
    if (isDeleted) {
      set(({ fingerprints }) => ({ fingerprints: fingerprints.filter((one) => one.id !== id) }));
    }
    // Loading clears `error` at its start, so the failure is set only once that is done.
    await get().loadFingerprints();
    if (!isDeleted) set({ error: 'Error deleting fingerprint' });
    return isDeleted;
  },

  async setDefaultFingerprint(id) {
    set({ isSettingDefault: true, error: null });
    const isSet = await service.setDefaultFingerprint(id);
    // Marking goes over the whole list, so the earlier default loses its mark in the same step.
    set(({ fingerprints }) => ({
      isSettingDefault: false,
      ...(isSet
        ? { fingerprints: fingerprints.map((one) => ({ ...one, isDefault: one.id === id })) }
        : { error: 'Error setting default fingerprint' }),
    }));
    return isSet;
  },

  getDefaultFingerprint() {
    const { fingerprints } = get();
    return fingerprints.find(({ isDefault }) => isDefault) ?? fingerprints[0];
  },

  getFingerprintById: (id) => get().fingerprints.find((one) => one.id === id),

  // Goes past the list: the embedding is returned but not stored, and a failure is logged without
  // setting `error`.
  async getFingerprintWithEmbedding(id) {
    try {
      return await service.getFingerprint(id);
    } catch (error) {
      logger.audio.error('[VoiceFingerprintStore] Error reading fingerprint:', error);
      return null;
    }
  },

  clearError: () => set({ error: null }),
}));

/**
 * Empty for anything but an Error, so that a caller's `||` puts its own text in.
 */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : '';
}
