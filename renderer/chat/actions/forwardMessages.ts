import i18next from 'i18next';
import type { MessageRow } from '../../../bridge';
import { createQueue, parseStoredLinkPreview, useMessagesStore } from '../../conversations';
import { desktopApi } from '../../core/desktop';
import { base64ToBytes } from '../../core/helpers';
import { logger } from '../../core/log';
import { nonEmptyText } from '../../core/net';
import { showErrorNotice } from '../../core/notices';
import { currentAccountId } from '../../core/session';
import { GroupsStore } from '../../people';
import { MessagesDatabase } from '../../store';
import { parseMessageMetadata } from '../helpers';
import { toChatAttachment } from '../items';
import { fetchFileOf } from './fetchFileOf';
import { fileNameOf, sentFileType, UNKNOWN_TYPE } from './fileNames';
import { type ChatTarget, isSenderSignedIn, sendPickedFile } from './sendingFiles';

/** A large file for many people would fill the way to the main process, and hardly any would arrive. */
const takePlace = createQueue(3);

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

  const sender = { senderId: currentAccountId() ?? '' };
  const messages = await findMessages(ids, shown);
  const groups = new Set(GroupsStore.getState().groups.map(({ id }) => id));
  const targets = recipientIds.map((id) => {
    logger.messaging.log(`[ChatScreen] Recipient ${id} es grupo: ${groups.has(id)}`);
    return { ...sender, id, isGroup: groups.has(id) };
  });
  const results: boolean[] = [];
  // One after the other, as they stood.
  for (const message of messages) results.push(await forward(message, sender, targets));
  logger.messaging.log('[ChatScreen] ========== FORWARD COMPLETADO ==========');
  if (results.length === 0) tellNotForwarded(sender);
  return results.length > 0 && results.every(Boolean);
}

type Sender = Pick<ChatTarget, 'senderId'>;

/** Why a message was refused is told by who sends it, this is for those that never got so far. */
function tellNotForwarded(sender: Sender): void {
  if (isSenderSignedIn(sender)) showErrorNotice(i18next.t('chat.forwardFailed'));
}

/** Those that were taken back while the person was choosing are left out. */
async function findMessages(ids: string[], shown: MessageRow[]): Promise<MessageRow[]> {
  const database = MessagesDatabase.getInstance();
  const found = await Promise.all(
    ids.map(
      async (id) =>
        (await database.getMessageById(id)) ?? shown.find((message) => message.id === id),
    ),
  );
  return found.filter((message) => message !== undefined && !message.deleted_at) as MessageRow[];
}

/** Answers whether the message went to all of them. */
async function forward(
  message: MessageRow,
  sender: Sender,
  targets: ChatTarget[],
): Promise<boolean> {
  if (!isSenderSignedIn(sender)) return false;
  try {
    const file = toChatAttachment(message) && (await openFile(message));
    const isPlace = message.message_type === 'location';
    // Such as a poll, which only other versions know.
    if (!file && !isPlace && !message.text?.trim()) throw new Error('It has nothing to send');
    const sends = targets.map((target) => takePlace(() => sendAgain(message, file, target)));
    return (await Promise.all(sends)).every(Boolean);
  } catch (error) {
    logger.messaging.error('[ChatScreen] Fallo despachando reenviado:', error);
    tellNotForwarded(sender);
    return false;
  }
}

/** Answers whether it could be sent; if not, the person has been told why. */
async function sendAgain(
  message: MessageRow,
  file: File | undefined,
  target: ChatTarget,
): Promise<boolean> {
  const { message_type: type, text } = message;
  logger.messaging.log('[ChatScreen] Reenviando', type ?? 'text', 'a', target.id);
  const row = file
    ? await sendPickedFile(target, file, { caption: text || undefined })
    : await sendText(message, target);
  if (row) await useMessagesStore.getState().updateMessage(row.id, { forwarded: 1 });
  return row !== null;
}

async function sendText(message: MessageRow, target: ChatTarget) {
  if (!isSenderSignedIn(target)) return null;
  const { sendGroupMessage, sendMessage } = useMessagesStore.getState();
  const send = target.isGroup ? sendGroupMessage : sendMessage;
  const { text, link_preview, message_type: type, metadata } = message;
  // A place is nothing but its coordinates.
  const place = type === 'location' ? parseMessageMetadata(metadata) : null;
  const preview = parseStoredLinkPreview(link_preview);
  return place
    ? send(target.id, text ?? '', null, preview, 'location', place)
    : send(target.id, text ?? '', null, preview);
}

/** From this computer, or else from the service. Rejects when it can't be had. */
async function openFile(message: MessageRow): Promise<File> {
  const { file_local_path: localPath, metadata } = message;
  const details = parseMessageMetadata(metadata) ?? {};
  const givenName = nonEmptyText(details.filename) ?? nonEmptyText(details.original_filename);
  const name = givenName ?? (fileNameOf(localPath ?? '') || 'file');
  const here = await readFile(localPath);
  const read =
    here ?? (await readFile(await fetchFileOf({ ...message, file_local_path: null }, name)));
  if (!read) throw new Error('The file is neither here nor at the service');
  const known = nonEmptyText(details.mime_type) ?? UNKNOWN_TYPE;
  const type = known === UNKNOWN_TYPE ? sentFileType(name) : known;
  return new File([base64ToBytes(read.data)], name, { type });
}

async function readFile(path: string | null | undefined) {
  const read = path ? await desktopApi.readFileAsBase64(path) : undefined;
  return read?.success ? read : undefined;
}
