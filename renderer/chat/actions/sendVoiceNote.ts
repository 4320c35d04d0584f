import i18next from 'i18next';
import { VoiceMessageService, voiceNoteToMp3 } from '../../conversations';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { type ChatTarget, sendFile } from './sendPickedFile';

/** A recording that is ready to be sent. */
export interface VoiceNote {
  target: ChatTarget;
  audio: Blob;
  name: string;
  /** In seconds. */
  duration: number;
  replyToId: string | null;
}

/**
 * Sends what was recorded last. Answers the note when it did not go: the person has nothing else of
 * what they said.
 */
export async function sendVoiceNote(
  target: ChatTarget,
  address: string,
  seconds: number,
  replyToId: string | null,
): Promise<VoiceNote | null> {
  logger.messaging.log('[ChatScreen] Enviando mensaje de voz:', address, seconds);
  try {
    const audio = await takeRecordedVoiceNote(address);
    if (!audio) throw new Error('No recorded audio blob available');
    const { name, type, size } = audio;
    const note: VoiceNote = { target, audio, name, duration: seconds, replyToId };
    logger.messaging.log('[ChatScreen] Voice message ready:', name, type, size);
    return await sendPreparedNote(note);
  } catch (error) {
    logger.messaging.error('[ChatScreen] Audio conversion failed:', error);
    showErrorNotice(i18next.t('chat.audioConversionFailed'));
    return null;
  }
}

/** What was recorded last, as others can play it. Rejects when it can't be made so. */
export async function takeRecordedVoiceNote(address: string): Promise<File | null> {
  const service = VoiceMessageService.getInstance();
  const recording = service.getLastRecordedBlob();
  // The next note may be recorded while this one is on its way.
  service.clearLastRecordedBlob();
  service.revokeBlobUrl(address);
  if (!recording) return null;
  logger.messaging.log('[ChatScreen] Original format:', recording.type);
  const audio = await voiceNoteToMp3(recording);
  logger.messaging.log('[ChatScreen] Audio comprimido a MP3');
  return new File([audio], `voice_${Date.now()}.mp3`, { type: 'audio/mpeg' });
}

/** Answers the note again when it did not go. */
export async function sendPreparedNote(note: VoiceNote): Promise<VoiceNote | null> {
  const { target, audio, name, duration, replyToId } = note;
  const { type, size } = audio;
  const row = await sendFile(target, { name, type, size, duration, file: audio }, { replyToId });
  if (!row) {
    logger.messaging.error('[ChatScreen] Error enviando mensaje de voz:', name);
    return note;
  }
  logger.messaging.log('[ChatScreen] Mensaje de voz enviado correctamente');
  return null;
}
