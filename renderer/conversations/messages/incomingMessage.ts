import type { MessageRow, MessageType } from '../../../bridge';
import { asRecord, nonEmptyText, safeJsonParse } from '../../core/net';
import { serviceNow } from '../../core/times';
import { directConversationId, isGroupConversationId } from '../../store';
import { type SentLinkPreview, sanitizeLinkPreview } from './linkPreview';
import { readMilliseconds, readSentTime } from './readSentTime';

/** A message as the service delivers it. Who wrote it may have put anything into it. */
export interface IncomingChatMessage {
  id: string;
  conversation_type: string | null;
  sender_id: string | null;
  sender_username: string | null;
  receiver_id: string | null;
  group_id: string | null;
  group_name: string | null;
  meeting_id: string | null;
  type: MessageType;
  text: string;
  /** By the sender's clock. */
  sent_at: number | null;
  replied_to_message_id: string | null;
  file_id: string | null;
  file_url: string | null;
  thumbnail_url: string | null;
  metadata: Record<string, unknown> | null;
  expires_at: number | null;
  link_preview: SentLinkPreview | null;
}

/** Leaves out what is not of its kind; null for a record without an id. */
export function readIncomingMessage(payload: unknown): IncomingChatMessage | null {
  const fields = asRecord(payload);
  const text = (name: string) => nonEmptyText(fields[name]) ?? null;
  const id = text('id');
  if (!id) return null;
  return {
    id,
    conversation_type: text('conversation_type'),
    sender_id: text('sender_id'),
    sender_username: text('sender_username'),
    receiver_id: text('receiver_id'),
    group_id: text('group_id'),
    group_name: text('group_name'),
    meeting_id: text('meeting_id'),
    type: readType(text('type') ?? text('message_type')),
    text: text('text') ?? '',
    sent_at: readSentTime(fields.sent_at),
    replied_to_message_id: text('replied_to_message_id'),
    file_id: text('file_id'),
    file_url: text('file_url'),
    thumbnail_url: text('thumbnail_url'),
    metadata: readMetadata(fields.metadata),
    expires_at: readMilliseconds(fields.expires_at),
    link_preview: sanitizeLinkPreview(fields.link_preview),
  };
}

type Addressed = Pick<
  IncomingChatMessage,
  'conversation_type' | 'sender_id' | 'receiver_id' | 'group_id' | 'meeting_id'
>;

export function isGroupMessage({ conversation_type, group_id }: Partial<Addressed>): boolean {
  return conversation_type === 'group' || Boolean(group_id);
}

export function isMeetingMessage({ conversation_type, meeting_id }: Partial<Addressed>): boolean {
  return conversation_type === 'meeting' || Boolean(meeting_id);
}

/** With whom a direct message is exchanged; null when there is nobody but oneself. */
export function directPeer(
  { sender_id, receiver_id }: Pick<Addressed, 'sender_id' | 'receiver_id'>,
  myId: string | null,
) {
  if (!myId || !sender_id) return null;
  const isMine = sender_id === myId;
  const otherUserId = isMine ? receiver_id : sender_id;
  if (!otherUserId || otherUserId === myId) return null;
  return {
    otherUserId,
    conversationId: directConversationId(otherUserId, myId),
    receiverId: isMine ? otherUserId : myId,
    isMine,
  };
}

/** Null for a message that belongs to no conversation. */
export function toMessageRow(message: IncomingChatMessage, myId: string): MessageRow | null {
  const place = isGroupMessage(message) ? groupPlace(message.group_id) : directPlace(message, myId);
  if (!place || !message.sender_id) return null;
  const { metadata, link_preview } = message;
  const isMine = message.sender_id === myId;
  return {
    ...place,
    id: message.id,
    sender_id: message.sender_id,
    text: message.text,
    sent_at: message.sent_at ?? serviceNow(),
    // One's own, written on another device, may still be on its way to the other person.
    delivered: isMine || place.group_id ? 0 : 1,
    read: 0,
    is_local: isMine ? 1 : 0,
    replied_to_message_id: message.replied_to_message_id,
    message_type: message.type,
    file_id: message.file_id,
    file_url: message.file_url,
    thumbnail_url: message.thumbnail_url,
    file_local_path: null,
    file_status: message.type === 'text' ? null : 'pending',
    file_download_progress: 0,
    metadata: metadata && JSON.stringify(metadata),
    expires_at: message.expires_at,
    link_preview: link_preview && JSON.stringify(link_preview),
    sender_username: message.sender_username,
  };
}

function directPlace(message: IncomingChatMessage, myId: string) {
  const peer = directPeer(message, myId);
  return (
    peer && {
      conversation_id: peer.conversationId,
      receiver_id: peer.receiverId,
      conversation_type: 'direct' as const,
      group_id: null,
    }
  );
}

/** A group's id can't be that of two people: the message would show in their chat. */
function groupPlace(groupId: string | null) {
  if (!groupId || !isGroupConversationId(groupId)) return null;
  return {
    conversation_id: groupId,
    receiver_id: groupId,
    conversation_type: 'group' as const,
    group_id: groupId,
  };
}

/** Words such as "constructor" are found in every table of labels. */
function readType(type: string | null): MessageType {
  return !type || type in Object.prototype ? 'text' : (type as MessageType);
}

/** An object, also as JSON text. */
function readMetadata(value: unknown): Record<string, unknown> | null {
  const metadata = asRecord(typeof value === 'string' ? safeJsonParse(value) : value);
  return Object.keys(metadata).length > 0 ? metadata : null;
}
