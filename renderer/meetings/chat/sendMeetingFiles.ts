import i18next from 'i18next';
import { type ChatAdapter, takeRecordedVoiceNote } from '../../chat';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { attachRefusalText } from '../../rooms';

type Attach = NonNullable<ChatAdapter['attach']>;

/** Says why when they were refused. */
export async function sendMeetingFiles(attach: Attach, files: File[]): Promise<void> {
  const { ok, reason = 'failed' } = await attach(files);
  if (ok) return;
  logger.messaging.warn('[MeetingChatScreen] Adjunto rechazado:', reason);
  showErrorNotice(attachRefusalText(i18next.t, reason));
}

/** In a meeting a voice note is a file like any other. */
export async function sendMeetingVoiceNote(attach: Attach, address: string): Promise<void> {
  try {
    const note = await takeRecordedVoiceNote(address);
    if (note) await sendMeetingFiles(attach, [note]);
  } catch (error) {
    logger.messaging.error('[MeetingChatScreen] No se pudo enviar la nota de voz:', error);
    showErrorNotice(attachRefusalText(i18next.t, 'failed'));
  }
}
