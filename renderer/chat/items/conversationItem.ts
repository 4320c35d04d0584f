import type { MessageRow } from '../../../bridge';
import { asRecord, asTexts, finiteNumber, nonEmptyText, safeJsonParse } from '../../core/net';
import { visibleUsername } from '../../people';
import type {
  ChatAttachment,
  ChatItem,
  ChatItemKind,
  ChatItemStatus,
  ConversationItem,
} from '../types';

const KINDS: ChatItemKind[] = ['text', 'image', 'video', 'audio', 'document', 'location', 'system'];
const KINDS_WITHOUT_FILE: ChatItemKind[] = ['text', 'location', 'system'];

/** By which name a person of the conversation list goes. */
export type AuthorNames = (userId: string) => string | undefined;

/** A stored message as the chat shows it. */
export function toChatItem(row: MessageRow, authorNames: AuthorNames): ConversationItem {
  return {
    id: row.id,
    text: row.text,
    isMine: row.is_local === 1,
    author: { id: row.sender_id, name: authorNameOf(row, authorNames), isGuest: false },
    sentAt: row.sent_at,
    edited: Boolean(row.edited_at),
    forwarded: row.forwarded === 1,
    kind: kindOf(row),
    status: chatItemStatus(row),
    attachment: toChatAttachment(row),
    repliedToId: row.replied_to_message_id ?? null,
    translation: cachedTranslation(row),
    raw: row,
  };
}

/** A file of a kind that only other versions know is all that its message says, and can be opened as a document. */
function kindOf(row: MessageRow): ChatItemKind {
  const kind = chatItemKind(row.message_type);
  const isOnlyFile = kind === 'text' && !row.text?.trim() && Boolean(row.file_id || row.file_url);
  return isOnlyFile || wasLost(row) ? 'document' : kind;
}

/** One's own whose upload never ended: nobody has its file, and only the name tells what it was. */
export function wasLost({ message_type, send_status, file_id, file_url }: MessageRow): boolean {
  const hasFile = Boolean(file_id || file_url);
  return (
    send_status === 'failed' &&
    !hasFile &&
    ['image', 'video', 'document'].includes(message_type ?? '')
  );
}

export function authorNameOf(row: MessageRow, authorNames: AuthorNames): string {
  const username = visibleUsername(row.sender_username, row.sender_id);
  return authorNames(row.sender_id)?.trim() || username || '';
}

export function toChatAttachment(row: MessageRow): ChatAttachment | undefined {
  if (KINDS_WITHOUT_FILE.includes(kindOf(row))) return undefined;
  const { filename, file_size, mime_type } = asRecord(safeJsonParse(row.metadata ?? ''));
  return {
    id: row.file_id || row.id,
    name: nonEmptyText(filename) ?? '',
    size: finiteNumber(file_size) ?? 0,
    mimeType: nonEmptyText(mime_type) ?? '',
    url: row.file_url || undefined,
    thumbnailUrl: row.thumbnail_url || undefined,
  };
}

export function chatItemKind(messageType: string | null | undefined): ChatItemKind {
  return KINDS.find((kind) => kind === messageType) ?? 'text';
}

type Marks = Pick<MessageRow, 'is_local' | 'send_status' | 'delivered' | 'read'>;

export function chatItemStatus(row: Partial<Marks>): ChatItemStatus | undefined {
  if (row.is_local !== 1) return undefined;
  if (row.send_status === 'failed') return 'failed';
  if (row.send_status === 'pending') return 'sending';
  if (row.read === 1) return 'read';
  return row.delivered === 1 ? 'delivered' : 'sent';
}

/** One made before the last correction is of another text, and one that says the same is none. */
export function cachedTranslation(row: MessageRow): ChatItem['translation'] {
  const { text, translated_text, translation_timestamp, edited_at } = row;
  if (!translated_text || translated_text === text) return null;
  if ((translation_timestamp ?? 0) < (edited_at ?? 0)) return null;
  return {
    text: translated_text,
    toLang: row.translated_to ?? '',
    detectedLang: row.detected_language ?? undefined,
  };
}

/** The members of the group who have read a message. */
export function parseReadBy(readBy: unknown): string[] {
  return asTexts(safeJsonParse(nonEmptyText(readBy) ?? ''));
}
