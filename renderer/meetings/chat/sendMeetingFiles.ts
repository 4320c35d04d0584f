import i18next from 'i18next';
import type { ChatAdapter } from '../../chat';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { attachRefusalText } from '../../rooms';

type Attach = NonNullable<ChatAdapter['attach']>;

/** Answers whether they went; says why when they were refused. */
export async function sendMeetingFiles(attach: Attach, files: File[]): Promise<boolean> {
  const { ok, reason = 'failed' } = await attach(files);
  if (ok) return true;
  logger.messaging.warn('[MeetingChatScreen] Adjunto rechazado:', reason);
  showErrorNotice(attachRefusalText(i18next.t, reason));
  return false;
}
