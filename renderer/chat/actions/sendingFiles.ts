import i18next from 'i18next';
import type { MessageRow } from '../../../bridge';
import { type FileToSend, fileService, useMessagesStore } from '../../conversations';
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

/** The same for the store. */
export function placeOf({ id, isGroup }: ChatTarget) {
  return isGroup ? { groupId: id } : { receiverId: id };
}

/** A file that somebody chose, dropped or pasted, as it is sent. Null when it can't be; then it said why. */
export async function prepareFile(target: ChatTarget, picked: File): Promise<File | null> {
  const isPicture = fileService.getFileType(picked.type) === 'image';
  const isStill = isPicture && !(await isAnimated(picked));
  const file = isStill ? await reduce(picked) : picked;
  const { name, size, type } = file;
  if (isAttachmentSizeAllowed(size, type)) return file;
  logger.messaging.warn('[ChatScreen] Fichero descartado por tamaño tras reducirlo:', size);
  if (isSenderSignedIn(target)) refuseSize(name, size, attachmentSizeLimit(type));
  return null;
}

/** Null when it could not be sent, which the person has been told. */
export async function sendPickedFile(
  target: ChatTarget,
  file: File,
  about: Pick<FileToSend, 'caption' | 'repliedToId' | 'duration' | 'isKept'>,
): Promise<MessageRow | null> {
  if (!isSenderSignedIn(target)) return null;
  const { name, size, type } = file;
  const { sendFileMessage: send } = useMessagesStore.getState();
  return send(placeOf(target), { ...about, name, size, type, open: async () => file });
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
