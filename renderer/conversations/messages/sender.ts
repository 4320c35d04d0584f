import type { LinkPreview, MessageRow, MessageType } from '../../../bridge';
import { logFailure, logger } from '../../core/log';
import { asRecord, safeJsonParse } from '../../core/net';
import { type MessagingClientEvents, messagingSocketService } from '../../core/sockets';
import { serviceNow } from '../../core/times';
import { holdAccount, MessagesDatabase, watchAccount } from '../../store';
import { type FileProgress, fileService, type PickedFile } from '../files';
import { currentUserHelper } from './currentUser';
import { parseStoredLinkPreview } from './linkPreview';
import { refreshConversationUsername } from './peerName';
import { makePreviewImageUploader, toWirePreview } from './previewPicture';

const database = MessagesDatabase.getInstance();

export interface TextMessage {
  text: string;
  repliedToId?: string | null;
  linkPreview?: LinkPreview | null;
  type?: MessageType;
  metadata?: Record<string, unknown>;
  /** Sees the message before it goes out, which may take a while. */
  onStored?: (row: MessageRow) => void;
}

export interface FileMessage {
  file: PickedFile;
  caption?: string;
  repliedToId?: string | null;
  onProgress?: (progress: FileProgress) => void;
  /** Sees a group's message before its file is uploaded. */
  onStored?: (row: MessageRow) => void;
}

/** Its message is for the person. */
export class UploadRefused extends Error {}

/**
 * Each way of sending stores its message before it says a word to the service. Whatever happens in
 * between, the next connection sends the message again under the same id, of which the service keeps
 * the first. Once another person is signed in, nothing more of it is stored or said: it would be
 * theirs.
 */
export function sendMessage(receiverId: string, message: TextMessage): Promise<MessageRow> {
  return logFailure('Error enviando mensaje:', async () =>
    sendText(newTextRow(directPlace(receiverId), message), message, toRecord),
  );
}

export function sendGroupMessage(groupId: string, message: TextMessage): Promise<MessageRow> {
  return logFailure('Error enviando mensaje de grupo:', async () =>
    sendText(newTextRow(groupPlace(groupId), message), message, withoutSender),
  );
}

async function sendText(
  row: MessageRow,
  { onStored }: TextMessage,
  asSent: (row: MessageRow) => OutgoingChatMessage,
): Promise<MessageRow> {
  const checkAccount = holdAccount();
  const { conversation_id, receiver_id, group_id } = row;
  await database.insertMessage(row);
  checkAccount();
  onStored?.(row);
  if (!group_id) void refreshConversationUsername(conversation_id, receiver_id);
  await handOverStored(row, asSent(row));
  return row;
}

/** Leaves nothing behind when the file can't be uploaded. */
export function sendFileMessage(receiverId: string, message: FileMessage): Promise<MessageRow> {
  return logFailure('❌ [MessageSender] Error enviando archivo:', async () => {
    const checkAccount = holdAccount();
    const started = newFileRow(directPlace(receiverId), message);
    const row = { ...started, ...(await uploadFile(started, message, receiverId)) };
    checkAccount();
    await database.insertMessage(row);
    checkAccount();
    void refreshConversationUsername(row.conversation_id, receiverId);
    handOver(withoutSender(row));
    return row;
  });
}

/** The message is stored before its file is uploaded, and goes when that fails. */
export function sendGroupFileMessage(groupId: string, message: FileMessage): Promise<MessageRow> {
  return logFailure('❌ [MessageSender] Error enviando archivo de grupo:', async () => {
    const isSameAccount = watchAccount();
    const checkAccount = holdAccount();
    const { uri, name, size, type } = message.file;
    const started = newFileRow(groupPlace(groupId), message);
    const metadata = JSON.stringify({ name, size, type, ...mergeFileMetadata(message.file, null) });
    const early: MessageRow = { ...started, file_local_path: uri, metadata };
    await database.insertMessage(early);
    checkAccount();
    message.onStored?.(early);
    try {
      const uploaded = await uploadFile(started, message, '', groupId);
      checkAccount();
      await database.updateMessage(started.id, uploaded);
      checkAccount();
      const row = { ...started, ...uploaded };
      handOver(withoutSender(row));
      return row;
    } catch (error) {
      // The page lets go of the file after this, so there is nothing to try again with.
      if (isSameAccount()) await database.deleteMessage(started.id).catch(() => {});
      throw error;
    }
  });
}

/**
 * For each new connection. The service tells a repetition by its id. The messages have got new times, which
 * `onRenewed` sees before the first one goes.
 */
export async function retryPendingMessages(
  onRenewed: (pending: MessageRow[]) => void,
): Promise<void> {
  const isSameAccount = watchAccount();
  try {
    const pending = await database.renewPendingMessages();
    if (pending.length === 0 || !isSameAccount()) return;
    onRenewed(pending);
    for (const row of pending) await handOverStored(row, toRecord(row));
    logger.messaging.log(
      `🔄 [retryPending] ${pending.length} pendiente(s) reenviado(s) (mismo id, el servidor deduplica)`,
    );
  } catch (error) {
    logger.messaging.error('❌ [retryPending] Error reintentando mensajes pendientes:', error);
  }
}

/**
 * The picture of its link may take seconds, in which the message can be deleted, or get another time with a
 * new connection.
 */
async function handOverStored(row: MessageRow, message: OutgoingChatMessage): Promise<void> {
  const checkAccount = holdAccount();
  const upload = makePreviewImageUploader(row.receiver_id, row.group_id ?? undefined);
  const link_preview = await toWirePreview(parseStoredLinkPreview(row.link_preview), upload);
  const stored = await database.getMessageById(row.id);
  checkAccount();
  const sent_at = stored?.sent_at ?? row.sent_at;
  if (!stored?.deleted_at) handOver({ ...message, sent_at, link_preview });
}

/**
 * Without a connection the message waits where it is stored, and goes with the next one unless it was
 * deleted by then. The socket's own queue would know nothing of that.
 */
function handOver(message: OutgoingChatMessage): void {
  if (messagingSocketService.isConnected()) messagingSocketService.sendMessage(message);
}

type Place = Pick<MessageRow, 'conversation_id' | 'receiver_id'> & Partial<MessageRow>;

function directPlace(receiverId: string): Place {
  const myId = currentUserHelper.getCurrentUserId();
  return {
    conversation_id: currentUserHelper.getConversationId(myId, receiverId),
    receiver_id: receiverId,
  };
}

function groupPlace(groupId: string): Place {
  return {
    conversation_id: groupId,
    receiver_id: groupId,
    conversation_type: 'group',
    group_id: groupId,
    sender_username: currentUserHelper.getCurrentUsername(),
  };
}

function newRow(place: Place, text: string, repliedToId: string | null | undefined): MessageRow {
  return {
    ...place,
    id: crypto.randomUUID(),
    sender_id: currentUserHelper.getCurrentUserId(),
    text,
    // Everybody sorts by it: with a wrong clock the message would stand far from where it belongs.
    sent_at: serviceNow(),
    delivered: 0,
    read: 0,
    send_status: 'pending',
    is_local: 1,
    replied_to_message_id: repliedToId || null,
  };
}

function newTextRow(place: Place, message: TextMessage): MessageRow {
  const { text, linkPreview, type = 'text', metadata } = message;
  return {
    ...newRow(place, text, message.repliedToId),
    message_type: type,
    link_preview: linkPreview ? JSON.stringify(linkPreview) : null,
    metadata: metadata ? JSON.stringify(metadata) : null,
  };
}

function newFileRow(place: Place, { file, caption = '', repliedToId }: FileMessage): MessageRow {
  return {
    ...newRow(place, caption, repliedToId),
    message_type: fileService.getMessageType(file.type, file.name),
  };
}

/** Answers what the row tells of its file once the service has it. */
async function uploadFile(
  row: MessageRow,
  { file, onProgress }: FileMessage,
  receiverId: string,
  groupId?: string,
): Promise<Partial<MessageRow>> {
  const checkAccount = holdAccount();
  const type = row.message_type ?? 'document';
  const upload = await fileService.uploadFile(file, type, receiverId, onProgress, groupId);
  checkAccount();
  if (!upload.success) throw new UploadRefused(upload.error);
  if (!upload.file_id) throw new Error('The service named no file');
  const copy = await fileService.saveLocalCopy(file, upload.file_id);
  const path = storableLocalPath(copy.success ? copy.localPath : file.uri);
  return {
    file_id: upload.file_id,
    file_url: upload.file_url || '',
    thumbnail_url: upload.thumbnail_url || null,
    expires_at: upload.expires_at ?? null,
    metadata: JSON.stringify(mergeFileMetadata(file, upload.metadata)),
    file_local_path: path,
    file_status: path ? 'downloaded' : 'pending',
    file_download_progress: path ? 100 : 0,
  };
}

/** An address within the page is worth nothing after it. */
function storableLocalPath(path: string | undefined): string {
  return !path || path.startsWith('blob:') ? '' : path;
}

/** What the picker knew holds over what the service made out. */
function mergeFileMetadata(file: PickedFile, metadata: unknown): Record<string, unknown> {
  return {
    ...asRecord(metadata),
    ...(file.name && { filename: file.name }),
    ...(file.type && { mime_type: file.type }),
    ...(typeof file.duration === 'number' && { duration: file.duration }),
  };
}

type OutgoingChatMessage = MessagingClientEvents['send_message'];

/** A stored message as it travels. What it lacks is left out. */
function toRecord(row: MessageRow): OutgoingChatMessage {
  const target = row.group_id ? { group_id: row.group_id } : { receiver_id: row.receiver_id };
  return {
    ...target,
    id: row.id,
    type: row.message_type ?? 'text',
    conversation_type: row.conversation_type ?? (row.group_id ? 'group' : 'direct'),
    sender_id: row.sender_id,
    text: row.text,
    sent_at: row.sent_at,
    replied_to_message_id: row.replied_to_message_id || undefined,
    metadata: (safeJsonParse(row.metadata ?? '') as OutgoingChatMessage['metadata']) ?? undefined,
    file_id: row.file_id || undefined,
    file_url: row.file_url || undefined,
    thumbnail_url: row.thumbnail_url || undefined,
    expires_at: row.expires_at || undefined,
  };
}

/** The service knows who sends; only direct texts say it, too. */
function withoutSender(row: MessageRow): OutgoingChatMessage {
  const { sender_id: _me, ...record } = toRecord(row);
  return record;
}
