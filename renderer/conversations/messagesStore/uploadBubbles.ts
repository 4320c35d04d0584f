import type { MessageRow } from '../../../bridge';
import { currentAccountId } from '../../core/session';
import { serviceNow } from '../../core/times';
import { directConversationId } from '../../store';
import { fileService, type PickedFile } from '../files';
import { insertBySentAt } from './messageList';

export type Target = { receiverId: string } | { groupId: string };

/** A file on its way out. It is shown as long as that lasts, in whichever conversation one looks. */
export interface RunningUpload {
  /** Stands for the file's message. It is never stored. */
  bubble: MessageRow;
  /** Of a group's message, which is stored before its file has been uploaded. */
  messageId?: string;
}

export function createUpload(target: Target, file: PickedFile, caption = ''): RunningUpload {
  const myId = currentAccountId() ?? '';
  const groupId = 'groupId' in target ? target.groupId : null;
  const receiverId = 'receiverId' in target ? target.receiverId : '';
  const random = Math.floor(Math.random() * 1_000_000_000);
  const { name: filename, size: file_size, type: mime_type, duration } = file;
  const bubble: MessageRow = {
    id: `subiendo-${myId}-${Date.now()}-${random}`,
    conversation_id: groupId ?? directConversationId(myId, receiverId),
    sender_id: myId,
    receiver_id: receiverId,
    group_id: groupId,
    conversation_type: groupId ? 'group' : 'direct',
    text: caption,
    sent_at: serviceNow(),
    delivered: 0,
    read: 0,
    send_status: 'pending',
    is_local: 1,
    message_type: fileService.getMessageType(file.type, file.name),
    metadata: JSON.stringify({ filename, file_size, mime_type, duration }),
    file_local_path: file.uri,
    file_status: 'uploading',
    file_download_progress: 0,
  };
  return { bubble };
}

/** The messages of a conversation together with the files that are on their way into it. */
export function withUploads(
  messages: MessageRow[],
  uploads: RunningUpload[],
  conversationId: string,
): MessageRow[] {
  const own = uploads.filter(({ bubble }) => bubble.conversation_id === conversationId);
  if (own.length === 0) return messages;
  const early = new Set(own.map(({ messageId }) => messageId));
  return insertBySentAt(
    messages.filter(({ id }) => !early.has(id)),
    own.map(({ bubble }) => bubble),
  );
}

/** A file that is prepared first fills half of its bar with that. */
export function preparationProgress(percent: number): number {
  const bounded = Math.min(100, Math.max(0, Number(percent) || 0));
  return Math.round(bounded / 2);
}

export function uploadProgress(percent: number, wasPrepared: boolean): number {
  return wasPrepared ? Math.round(50 + percent / 2) : percent;
}
