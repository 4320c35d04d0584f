/*
 * Sends recordings to the service, and reads, deletes and marks the fingerprints kept there. The
 * recording functions are spread into the same object, so a caller stops a recording there and
 * passes the resulting blob to `createFingerprint`. Records from the service go through
 * `readFingerprint`, which settles their varying field names. Failures come in two ways: creating
 * one and reading a single one throw, while the list, deleting and the default log a refusal and
 * answer with an empty list or false.
 */
import i18next from 'i18next';
import { UPLOAD_TIMEOUT_MS } from '../../../core/constants';
import { logger } from '../../../core/log';
import {
  apiClient,
  asRecord,
  refusalWords,
  requestService,
  safeJsonParse,
} from '../../../core/net';
import { getAuthToken } from '../../../core/session';
import { createFingerprintRecording } from './recording';

/** By which the service tells the person's voice from others'. */
export interface VoiceFingerprint {
  id: string;
  name: string;
  durationSeconds: number;
  /** An ISO date and time. */
  createdAt: string;
  isDefault: boolean;
  /** The service's own; only of a fingerprint that was read by itself. */
  embedding?: unknown;
}

const PATH = '/voice-fingerprints';

/** Records the person's voice, and keeps its fingerprints at the service. */
export const VoiceFingerprintService = {
  ...createFingerprintRecording(),

  /** Rejects with a text that the person can be shown. */
  async createFingerprint(recording: Blob, name: string): Promise<VoiceFingerprint> {
    if (!getAuthToken()) {
      logger.audio.error('[VoiceFingerprintService] No authentication token found');
      throw new Error(i18next.t('files.uploadErrors.unauthorized'));
    }
    // Also stands in when the answer has no name: `'  Mi voz '` is sent as `'Mi voz'`, a blank one
    // as the fixed text.
    const sentName = name.trim() || 'Voice Fingerprint';
    const body = new FormData();
    body.append('audio', recording, 'voice.webm');
    body.append('fingerprint_name', sentName);
    const request = { method: 'POST', body, timeoutMs: UPLOAD_TIMEOUT_MS } as const;
    // Whatever the request rejects with is replaced by a text for the person; a refusal that comes
    // as a response is handled below.
    const response = await requestService(PATH, request).catch(() => {
      throw new Error(i18next.t('auth.errors.connection'));
    });
    const answer = asRecord(safeJsonParse(await response.text()));
    if (!response.ok) {
      logger.audio.error('[VoiceFingerprintService] Error response:', response.status);
      throw new Error(refusalWords(answer) ?? i18next.t('voiceFingerprint.enrollment.error'));
    }
    return readFingerprint(answer.data ?? answer, sentName);
  },

  /** Empty when they can't be read. */
  async getFingerprints(): Promise<VoiceFingerprint[]> {
    const { success, data, error } = await apiClient.get(PATH);
    // The list may come as `fingerprints` or as `data`. A successful answer with neither counts as
    // an empty list, while something that isn't an array counts as a failure.
    const { fingerprints, data: list = [] } = asRecord(data);
    const records = fingerprints ?? list;
    // The arrow function matters: `map` also passes the index, which would otherwise become the
    // `fallbackName`.
    if (success && Array.isArray(records)) return records.map((record) => readFingerprint(record));
    logger.audio.error('[VoiceFingerprintService] Failed to load fingerprints:', error);
    return [];
  },

  async getFingerprint(id: string): Promise<VoiceFingerprint> {
    const record = asRecord((await apiClient.get(pathOf(id))).data).data;
    if (!record) throw new Error('Fingerprint not found');
    return { ...readFingerprint(record), embedding: asRecord(record).embedding };
  },

  /** False when the service refused. */
  async deleteFingerprint(id: string): Promise<boolean> {
    const { success, error } = await apiClient.delete(pathOf(id));
    if (!success) logger.audio.error('[VoiceFingerprintService] Error deleting:', error);
    return success;
  },

  async setDefaultFingerprint(id: string): Promise<boolean> {
    const { success, error } = await apiClient.put(`${pathOf(id)}/set-default`, {});
    if (!success) logger.audio.error('[VoiceFingerprintService] Error setting default:', error);
    return success;
  },
};

/**
 * Encoded so that an id stays one segment of the path: `a/b` becomes `a%2Fb`.
 */
function pathOf(id: string): string {
  return `${PATH}/${encodeURIComponent(id)}`;
}

/**
 * Names and dates use `||`, so an empty text falls through to the next source; the duration uses
 * `??`, so a 0 stays 0. A record without a date gets the present time.
 */
function readFingerprint(
  record: unknown,
  fallbackName = i18next.t('voiceFingerprint.title'),
): VoiceFingerprint {
  const fields = asRecord(record);
  return {
    id: String(fields.id ?? ''),
    name: String(fields.fingerprint_name || fields.name || fallbackName),
    durationSeconds: Number(fields.duration_seconds ?? fields.duration ?? 0),
    createdAt: String(fields.created_at || fields.createdAt || new Date().toISOString()),
    isDefault: Boolean(fields.is_default),
  };
}
