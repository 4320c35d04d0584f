import i18next from 'i18next';
import type { MessageRow } from '../../../bridge';
import { parseStoredLinkPreview, useMessagesStore } from '../../conversations';
import { desktopApi } from '../../core/desktop';
import { base64ToBytes } from '../../core/helpers';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { currentAccountId } from '../../core/session';
import { GroupsStore } from '../../people';
import { MessagesDatabase } from '../../store';
import { nonEmptyText, parseMessageMetadata } from '../helpers';
import { fileNameOf, sentFileType, UNKNOWN_TYPE } from './fileNames';
import { type ChatTarget, isSenderSignedIn, sendFile } from './sendPickedFile';

/**
 * Sends messages once more, to each of the people and groups. Answers whether all of them went; if
 * not, it said why. `shown` are those on the screen, for what the database doesn't have.
 */
export async function forwardMessages(
  ids: string[],
  recipientIds: string[],
  shown: MessageRow[],
): Promise<boolean> {
  if (ids.length === 0 || recipientIds.length === 0) {
    logger.messaging.log('[ChatScreen] No hay mensajes o destinatarios para reenviar');
    return false;
  }
  logger.messaging.log('[ChatScreen] ========== FORWARD INICIO ==========');
  logger.messaging.log('[ChatScreen] Reenviando mensajes a:', recipientIds);
  logger.messaging.log('[ChatScreen] IDs de mensajes:', ids);

  const senderId = currentAccountId() ?? '';
  const messages = await findMessages(ids, shown);
  const groups = new Set(GroupsStore.getState().groups.map(({ id }) => id));
  const sends = recipientIds.flatMap((id) => {
    const target = { id, isGroup: groups.has(id), senderId };
    logger.messaging.log(`[ChatScreen] Recipient ${id} es grupo: ${target.isGroup}`);
    return messages.map((message) => forward(message, target));
  });
  const results = await Promise.all(sends);
  logger.messaging.log('[ChatScreen] ========== FORWARD COMPLETADO ==========');
  if (results.length === 0) tellNotForwarded({ senderId });
  return results.length > 0 && results.every(Boolean);
}

/** Why a message was refused is told by who sends it, this is for those that never got so far. */
function tellNotForwarded(sender: Pick<ChatTarget, 'senderId'>): null {
  if (isSenderSignedIn(sender)) showErrorNotice(i18next.t('chat.forwardFailed'));
  return null;
}

async function findMessages(ids: string[], shown: MessageRow[]): Promise<MessageRow[]> {
  const database = MessagesDatabase.getInstance();
  const found = await Promise.all(
    ids.map(
      async (id) =>
        (await database.getMessageById(id)) ?? shown.find((message) => message.id === id),
    ),
  );
  return found.filter((message) => message !== undefined);
}

async function forward(message: MessageRow, target: ChatTarget): Promise<boolean> {
  try {
    const row = await sendAgain(message, target);
    if (row) await useMessagesStore.getState().updateMessage(row.id, { forwarded: 1 });
    return row !== null;
  } catch (error) {
    logger.messaging.error('[ChatScreen] Fallo despachando reenviado:', error);
    tellNotForwarded(target);
    return false;
  }
}

/** Null when it could not be sent. */
async function sendAgain(message: MessageRow, target: ChatTarget): Promise<MessageRow | null> {
  const { message_type: type = 'text', file_local_path: path, text } = message;
  const { id } = target;
  if (!type || type === 'text') {
    logger.messaging.log('[ChatScreen] Reenviando texto a', id);
    return sendText(message, target);
  }
  if (path) {
    logger.messaging.log('[ChatScreen] Reenviando archivo', type, 'a', id);
    return sendFileAgain(message, path, target);
  }
  if (text) {
    logger.messaging.log('[ChatScreen] Reenviando caption a', id);
    return sendText(message, target);
  }
  logger.messaging.warn(
    `[ChatScreen] No se puede reenviar mensaje tipo ${type} - archivo no disponible localmente`,
  );
  return tellNotForwarded(target);
}

async function sendText({ text, link_preview }: MessageRow, target: ChatTarget) {
  if (!isSenderSignedIn(target)) return null;
  const { sendGroupMessage, sendMessage } = useMessagesStore.getState();
  const send = target.isGroup ? sendGroupMessage : sendMessage;
  return send(target.id, text ?? '', null, parseStoredLinkPreview(link_preview));
}

async function sendFileAgain(message: MessageRow, path: string, target: ChatTarget) {
  const read = await desktopApi.readFileAsBase64(path);
  if (!read.success) {
    logger.messaging.warn('[ChatScreen] No se pudo leer el archivo:', path);
    return tellNotForwarded(target);
  }
  const details = parseMessageMetadata(message.metadata) ?? {};
  const name =
    nonEmptyText(details.filename) ??
    nonEmptyText(details.original_filename) ??
    (fileNameOf(path) || 'file');
  const known = nonEmptyText(details.mime_type) ?? UNKNOWN_TYPE;
  const type = known === UNKNOWN_TYPE ? sentFileType(name) : known;
  const file = new Blob([base64ToBytes(read.data)], { type });
  const caption = message.text || undefined;
  return sendFile(target, { name, type, file, size: read.size || file.size }, { caption });
}
