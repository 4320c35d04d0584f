import type { LinkPreview, MessageRow, MessageType } from '../../../bridge';
import { withinTime } from '../../core/helpers';
import { logFailure, logger } from '../../core/log';
import { askServiceClock, asRecord, safeJsonParse } from '../../core/net';
import { type MessagingClientEvents, messagingSocketService } from '../../core/sockets';
import { serviceNow } from '../../core/times';
import { holdAccount, MessagesDatabase, watchAccount } from '../../store';
import {
  type FileProgress,
  fileService,
  isBrokenUpload,
  type PickedFile,
  type UploadRefusal,
} from '../files';
import { currentUserHelper } from './currentUser';
import { parseStoredLinkPreview } from './linkPreview';
import { refreshConversationUsername } from './peerName';
import { makePreviewImageUploader, toWirePreview } from './previewPicture';

const database = MessagesDatabase.getInstance();

/** What was written without a line waits no longer for the service to tell its time. */
const CLOCK_WAIT_MS = 3000;

/** Gives all that waits for a new connection its times. Never rejects. */
let renewal: Promise<MessageRow[]> = Promise.resolve([]);

export interface TextMessage {
  text: string;
  repliedToId?: string | null;
  linkPreview?: LinkPreview | null;
  type?: MessageType;
  metadata?: Record<string, unknown>;
  /** Sees the message before it goes out, which may take a while. */
  onStored?: (row: MessageRow) => void;
}

export type Target = { receiverId: string } | { groupId: string };

/** What is known of a file before it is read. */
export interface NewFile extends Pick<PickedFile, 'name' | 'size' | 'type' | 'duration'> {
  caption?: string;
  repliedToId?: string | null;
}

/** Its message is for the person. */
export class UploadRefused extends Error {
  /** The file itself may well go another time. */
  readonly isBreak: boolean;
  readonly waitSeconds?: number;

  constructor(refusal: UploadRefusal) {
    super(refusal.error);
    this.isBreak = isBrokenUpload(refusal);
    this.waitSeconds = refusal.waitSeconds;
  }
}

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

/** Of a file that is still to be uploaded. */
export function newFileMessage(target: Target, file: NewFile): MessageRow {
  const { name: filename, size: file_size, type: mime_type, duration, caption = '' } = file;
  const place = 'groupId' in target ? groupPlace(target.groupId) : directPlace(target.receiverId);
  return {
    ...newRow(place, caption, file.repliedToId),
    message_type: fileService.getMessageType(mime_type, filename),
    metadata: JSON.stringify({ filename, file_size, mime_type, duration }),
  };
}

/**
 * Uploads the file of a stored message, which goes out then, and not with the time of its beginning: there,
 * nobody would see it come. Null when it was deleted meanwhile.
 */
export function sendFileMessage(
  row: MessageRow,
  file: PickedFile,
  onProgress?: (progress: FileProgress) => void,
): Promise<MessageRow | null> {
  return logFailure('❌ [MessageSender] Error enviando archivo:', async () => {
    const checkAccount = holdAccount();
    const uploaded = await uploadFile(row, file, onProgress);
    checkAccount();
    const changes = { ...uploaded, sent_at: serviceNow() };
    await database.updateMessage(row.id, changes);
    const isGone = await database.isGone(row.id);
    checkAccount();
    if (isGone) return null;
    const { conversation_id, receiver_id, group_id } = row;
    if (!group_id) void refreshConversationUsername(conversation_id, receiver_id);
    const sent = { ...row, ...changes };
    handOver(withoutSender(sent));
    return sent;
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
  const own = renewPending(isSameAccount);
  renewal = own;
  try {
    const pending = await own;
    if (pending.length === 0 || !isSameAccount()) return;
    onRenewed(pending);
    for (const row of pending) {
      if (renewal !== own) return;
      await handOverStored(row, toRecord(row));
    }
    logger.messaging.log(
      `🔄 [retryPending] ${pending.length} pendiente(s) reenviado(s) (mismo id, el servidor deduplica)`,
    );
  } catch (error) {
    logger.messaging.error('❌ [retryPending] Error reintentando mensajes pendientes:', error);
  }
}

async function renewPending(isSameAccount: () => boolean): Promise<MessageRow[]> {
  if (!(await database.hasPendingMessages())) return [];
  // This computer's clock may have been set since the last answer, and everybody sorts by the new times.
  await withinTime(askServiceClock(), CLOCK_WAIT_MS).catch(() => {});
  return isSameAccount() ? database.renewPendingMessages() : [];
}

/**
 * The picture of its link may take seconds, in which the message can be deleted. With a new connection it goes
 * among all that waits: by itself, it would stand above what was written before it.
 */
async function handOverStored(row: MessageRow, message: OutgoingChatMessage): Promise<void> {
  const checkAccount = holdAccount();
  const known = renewal;
  const upload = makePreviewImageUploader(row.receiver_id, row.group_id ?? undefined);
  const link_preview = await toWirePreview(parseStoredLinkPreview(row.link_preview), upload);
  await known;
  const stored = await database.getMessageById(row.id);
  checkAccount();
  if (stored?.deleted_at || renewal !== known) return;
  handOver({ ...message, sent_at: stored?.sent_at ?? row.sent_at, link_preview });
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

/** Answers what the row tells of its file once the service has it. */
async function uploadFile(
  { message_type, receiver_id, group_id }: MessageRow,
  file: PickedFile,
  onProgress?: (progress: FileProgress) => void,
): Promise<Partial<MessageRow>> {
  const checkAccount = holdAccount();
  const type = message_type ?? 'document';
  const receiver = group_id ? '' : receiver_id;
  const groupId = group_id ?? undefined;
  const upload = await fileService.uploadFile(file, type, receiver, onProgress, groupId);
  checkAccount();
  if (!upload.success) throw new UploadRefused(upload);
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
