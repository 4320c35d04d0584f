import i18next, { type ParseKeys } from 'i18next';
import { API_URL } from '../../core/constants';
import { desktopApi } from '../../core/desktop';
import { toBase64, withinTime } from '../../core/helpers';
import { logger } from '../../core/log';
import { fetchFile } from '../../core/net';
import { getAuthToken } from '../../core/session';
import type { VoiceGender } from '../../core/ui';
import { watchAccount } from '../../store';
import { readInPieces } from '../files';
import { retryWhileEngineBusy } from '../languages';
import { audioTypeOf, detectAudioTypeFromBlob, getExtensionFromMimeType } from './audioTypes';
import { type AudioTranslationMetadata, openArchive, readMetadata } from './translatedArchive';

const API_ENDPOINT = `${API_URL}/translate-audio`;
/** In milliseconds, for every try and the waits between them. */
const TIMEOUT = 60_000;

export interface AudioTranslationRequest {
  audioFile: Blob;
  /** A language code. Absent or "unknown": the service finds out. */
  sourceLanguage?: string | null;
  targetLanguage: string;
  /** The voice that speaks the translation. */
  gender: VoiceGender;
  fileName?: string;
  /** Asked before the voice is saved: its message may be deleted by then. */
  isWanted?: () => Promise<boolean>;
}

export type AudioTranslationResult =
  | {
      success: true;
      /** A path on this computer, or an address within this page when the file could not be saved. */
      translatedAudioUrl: string;
      translatedAudioBlob: Blob;
      metadata?: AudioTranslationMetadata;
    }
  | {
      success: false;
      /** For the person. */
      error: string;
    };

/** Has voice notes written down, translated and spoken in another language. Never rejects. */
export class AudioTranslationService {
  private static readonly instance = new AudioTranslationService();
  /** The addresses made for files that could not be saved. */
  private readonly createdBlobUrls = new Set<string>();

  static getInstance(): AudioTranslationService {
    return AudioTranslationService.instance;
  }

  async translateFromUrl(
    address: string,
    targetLanguage: string,
    gender: VoiceGender,
    sourceLanguage?: string | null,
    isWanted?: AudioTranslationRequest['isWanted'],
  ): Promise<AudioTranslationResult> {
    try {
      logger.messaging.log(
        `[AudioTranslationService] Descargando audio desde: ${address.slice(0, 80)}...`,
      );
      const answer = await fetchFile(address);
      if (!answer.ok) {
        logger.messaging.error(
          `[AudioTranslationService] Error descargando audio: ${answer.status}`,
        );
        return failure('chat.voiceMessage.errorTranslating');
      }
      const audio = await readInPieces(answer);
      const type = await audioTypeOf(audio, answer.headers.get('Content-Type'), address);
      return await this.translateAudio({
        audioFile: new Blob([audio], { type }),
        sourceLanguage,
        targetLanguage,
        gender,
        fileName: `audio_${Date.now()}${getExtensionFromMimeType(type)}`,
        isWanted,
      });
    } catch (error) {
      logger.messaging.error('[AudioTranslationService] Error fetching audio URL:', error);
      return failure('audio.errors.fetchFailed');
    }
  }

  async translateAudio(request: AudioTranslationRequest): Promise<AudioTranslationResult> {
    const { audioFile, sourceLanguage, targetLanguage } = request;
    if (!audioFile?.size) {
      logger.messaging.error('[AudioTranslationService] El archivo de audio está vacío');
      return failure('audio.errors.empty');
    }
    const token = this.getAuthToken();
    if (!token) {
      logger.messaging.error('[AudioTranslationService] No hay token JWT');
      return failure('files.uploadErrors.unauthorized');
    }
    logger.messaging.log(
      `[AudioTranslationService] Traduciendo audio de ${sourceLanguage || 'unknown'} a ${targetLanguage}`,
    );
    const isSameAccount = watchAccount();
    try {
      const answer = await send(toForm(request), token);
      if (!answer.ok) {
        const refusal = await answer.text();
        logger.messaging.error(
          `[AudioTranslationService] Error del servidor (${answer.status}):`,
          refusal,
        );
        return failure('chat.voiceMessage.errorTranslating');
      }
      const archive = new Uint8Array(await (await readInPieces(answer)).arrayBuffer());
      if (request.isWanted && !(await request.isWanted()))
        throw new Error('Nobody wants it any more');
      // The file would land in the folder of whoever has signed in meanwhile.
      if (!isSameAccount()) throw new Error('The account has changed');
      return await this.unpack(archive);
    } catch (error) {
      if (error instanceof DOMException && error.name === 'TimeoutError') {
        logger.messaging.error(
          '[AudioTranslationService] Timeout - el servidor no respondió a tiempo',
        );
        return failure('audio.errors.timeout');
      }
      logger.messaging.error('[AudioTranslationService] Error traduciendo audio:', error);
      return failure('chat.voiceMessage.errorTranslating');
    }
  }

  detectAudioTypeFromBlob = detectAudioTypeFromBlob;
  getExtensionFromMimeType = getExtensionFromMimeType;

  revokeBlobUrl(address: string): void {
    if (this.createdBlobUrls.delete(address)) URL.revokeObjectURL(address);
  }

  cleanup(): void {
    for (const address of this.createdBlobUrls) this.revokeBlobUrl(address);
  }

  getAuthToken(): string | null {
    return getAuthToken();
  }

  private async unpack(bytes: Uint8Array): Promise<AudioTranslationResult> {
    const archive = openArchive(bytes);
    const name = archive.names.find((entry) => entry.endsWith('.mp3'));
    if (!name) {
      logger.messaging.error('[AudioTranslationService] No se encontró archivo MP3 en el ZIP');
      return failure('audio.errors.noAudioInResponse');
    }
    const audio = readAudio(archive, name);
    if (!audio) return failure('audio.errors.extractFailed');
    const translatedAudioUrl = await this.save(audio, name);
    const metadata = readMetadata(archive);
    logger.messaging.log(`[AudioTranslationService] ✅ Audio traducido: ${translatedAudioUrl}`);
    return { success: true, translatedAudioUrl, translatedAudioBlob: audio, metadata };
  }

  private async save(audio: Blob, name: string): Promise<string> {
    try {
      // Two of them may be saved in the same millisecond, from which the file has its name otherwise.
      const ownName = `${crypto.randomUUID()}_${name}`;
      const saved = await desktopApi.saveTranslatedAudio(await toBase64(audio), ownName);
      if (saved.success) return saved.filePath;
      logger.messaging.warn('[AudioTranslationService] ⚠️ Usando blob URL como fallback');
    } catch (error) {
      logger.messaging.warn(
        '[AudioTranslationService] Sin escritorio: se usa una dirección temporal',
        error,
      );
    }
    const address = URL.createObjectURL(audio);
    this.createdBlobUrls.add(address);
    return address;
  }
}

export const audioTranslationService = AudioTranslationService.getInstance();

/** The busy engine is asked again, all within the same time. */
function send(body: FormData, token: string): Promise<Response> {
  const endsAtMs = Date.now() + TIMEOUT;
  const request = { method: 'POST', headers: { Authorization: `Bearer ${token}` }, body };
  const ask = () => fetchFile(API_ENDPOINT, request, endsAtMs - Date.now());
  return withinTime(retryWhileEngineBusy(ask, TIMEOUT), TIMEOUT);
}

function toForm(request: AudioTranslationRequest): FormData {
  const { audioFile, sourceLanguage, targetLanguage, gender, fileName } = request;
  const ownName = audioFile instanceof File ? audioFile.name : '';
  const form = new FormData();
  const name = fileName || ownName || `audio_${Date.now()}.wav`;
  form.append('audio', new File([audioFile], name, { type: audioFile.type }));
  if (sourceLanguage && sourceLanguage !== 'unknown')
    form.append('source_language', sourceLanguage);
  form.append('target_language', targetLanguage);
  form.append('gender', gender);
  return form;
}

function readAudio(archive: ReturnType<typeof openArchive>, name: string): Blob | null {
  try {
    return new Blob([archive.read(name)], { type: 'audio/mpeg' });
  } catch (error) {
    logger.messaging.error('[AudioTranslationService] Error accediendo al archivo MP3', error);
    return null;
  }
}

function failure(text: ParseKeys): AudioTranslationResult {
  return { success: false, error: i18next.t(text) };
}
