import i18next from 'i18next';
import type { MessageRow } from '../../../bridge';
import { type PickedFile, useMessagesStore } from '../../conversations';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { currentAccountId, sameAccount } from '../../core/session';
import { imageProcessing } from '../../people';
import { attachmentSizeLimit, isAttachmentSizeAllowed } from '../previews';
import { formatMegabytes } from './fileNames';
import { isAnimated } from './isAnimated';

/** Where something is sent: another person or a group. */
export interface ChatTarget {
  id: string;
  isGroup: boolean;
  /** Whose conversation it is. */
  senderId: string;
}

/** Nothing that one person began to send may go out in the name of the next one. */
export function isSenderSignedIn({ senderId }: Pick<ChatTarget, 'senderId'>): boolean {
  return sameAccount(senderId, currentAccountId());
}

/** Sends a file that somebody chose, dropped or pasted. Answers whether it went; if not, it said why. */
export async function sendPickedFile(
  target: ChatTarget,
  picked: File,
  replyToId: string | null,
  bubbleId: string | null = null,
): Promise<boolean> {
  const isStill = picked.type.startsWith('image/') && !(await isAnimated(picked));
  const file = isStill ? await reduce(picked) : picked;
  if (!isSenderSignedIn(target)) return false;
  const { name, size, type } = file;
  if (!isAttachmentSizeAllowed(size, type)) {
    logger.messaging.warn('[ChatScreen] Fichero descartado por tamaño tras reducirlo:', size);
    refuseSize(name, size, attachmentSizeLimit(type));
    return false;
  }
  return (await sendFile(target, { name, size, type, file }, { replyToId, bubbleId })) !== null;
}

/** Null when it could not be sent, which the person has been told. */
export async function sendFile(
  target: ChatTarget,
  file: Omit<PickedFile, 'uri'> & { file: Blob },
  message: { caption?: string; replyToId?: string | null; bubbleId?: string | null },
): Promise<MessageRow | null> {
  if (!isSenderSignedIn(target)) return null;
  const { sendGroupFileMessage, sendFileMessage } = useMessagesStore.getState();
  const send = target.isGroup ? sendGroupFileMessage : sendFileMessage;
  const { caption, replyToId = null, bubbleId } = message;
  const uri = URL.createObjectURL(file.file);
  try {
    return await send(target.id, { ...file, uri }, caption, replyToId, undefined, bubbleId);
  } finally {
    URL.revokeObjectURL(uri);
  }
}

export function refuseSize(name: string, size: number, limit: number): void {
  const sizes = { size: formatMegabytes(size), limit: formatMegabytes(limit) };
  showErrorNotice(
    size === 0
      ? i18next.t('call.chat.attachEmpty')
      : i18next.t('files.uploadErrors.fileTooLargeWithLimit', { name, ...sizes }),
  );
}

async function reduce(file: File): Promise<File> {
  const reduced = await imageProcessing.processFileForUpload(file);
  if (!reduced.success) {
    logger.messaging.warn(
      '[ChatScreen] No se pudo reducir la imagen, se sube el original:',
      reduced.error,
    );
    return file;
  }
  logger.messaging.log(
    '[ChatScreen] Imagen reducida antes de subir:',
    file.size,
    reduced.file.size,
  );
  return reduced.file;
}
