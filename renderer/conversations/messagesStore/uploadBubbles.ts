import type { MessageRow } from '../../../bridge';
import { currentAccountId } from '../../core/session';
import { directConversationId } from '../../store';
import { fileService, type PickedFile } from '../files';

const ID_START = 'subiendo-';

export type Target = { receiverId: string } | { groupId: string };

/** Stands for a file's message until it is sent. It is only shown, never stored. */
export function createUploadBubble(target: Target, file: PickedFile, caption = ''): MessageRow {
  const myId = currentAccountId() ?? '';
  const groupId = 'groupId' in target ? target.groupId : null;
  const receiverId = 'receiverId' in target ? target.receiverId : '';
  const random = Math.floor(Math.random() * 1_000_000_000);
  return {
    id: `${ID_START}${myId}-${Date.now()}-${random}`,
    conversation_id: groupId ?? directConversationId(myId, receiverId),
    sender_id: myId,
    receiver_id: receiverId,
    group_id: groupId,
    conversation_type: groupId ? 'group' : 'direct',
    text: caption,
    sent_at: Date.now(),
    delivered: 0,
    read: 0,
    send_status: 'pending',
    is_local: 1,
    message_type: fileService.getMessageType(file.type, file.name),
    file_local_path: file.uri,
    file_status: 'uploading',
    file_download_progress: 0,
  };
}

export function isUploadBubble({ id }: Pick<MessageRow, 'id'>): boolean {
  return id.startsWith(ID_START);
}

/** A file that is prepared first fills half of its bar with that. */
export function preparationProgress(percent: number): number {
  const bounded = Math.min(100, Math.max(0, Number(percent) || 0));
  return Math.round(bounded / 2);
}

export function uploadProgress(percent: number, wasPrepared: boolean): number {
  return wasPrepared ? Math.round(50 + percent / 2) : percent;
}
