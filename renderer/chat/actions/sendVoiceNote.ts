import { logger } from '../../core/log';
import type { VoiceNote } from '../types';
import { type ChatTarget, sendPickedFile } from './sendingFiles';

/** Answers whether it went. */
export async function sendVoiceNote(target: ChatTarget, note: VoiceNote): Promise<boolean> {
  const { audio, seconds, replyToId } = note;
  const { name } = audio;
  logger.messaging.log('[ChatScreen] Enviando mensaje de voz:', name, seconds);
  const about = { duration: seconds, repliedToId: replyToId, isKept: true };
  const row = await sendPickedFile(target, audio, about);
  if (row) logger.messaging.log('[ChatScreen] Mensaje de voz enviado correctamente');
  else logger.messaging.error('[ChatScreen] Error enviando mensaje de voz:', name);
  return row !== null;
}
