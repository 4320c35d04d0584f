import type { MouseEvent, ReactNode } from 'react';
import type { LinkPreview, MessageRow } from '../../bridge';

/**
 * The records that every chat of the application shows and acts on, and what its pieces are given.
 * Callbacks are declared as methods, so that a chat may take its own kind of item in them. Whoever
 * hands them in keeps them the same from one drawing to the next: the items of a long list are only
 * drawn again when something of theirs changed.
 */

export type ChatItemKind =
  'text' | 'image' | 'video' | 'audio' | 'document' | 'location' | 'system';

/** Only of one's own messages in a conversation. */
export type ChatItemStatus = 'failed' | 'sending' | 'sent' | 'delivered' | 'read';

/** One message, wherever it comes from. */
export interface ChatItem {
  id: string;
  text: string;
  isMine: boolean;
  author: { id: string; name: string; isGuest: boolean };
  /** In milliseconds; 0 when it isn't known. */
  sentAt: number;
  edited: boolean;
  forwarded?: boolean;
  kind: ChatItemKind;
  status?: ChatItemStatus;
  attachment?: ChatAttachment;
  repliedToId: string | null;
  translation: { text: string; toLang: string; detectedLang?: string } | null;
  /** The record it was made from. */
  raw: unknown;
}

/** A message of a conversation, or one of another chat in the shape of a stored message. */
export interface ConversationItem extends ChatItem {
  raw: MessageRow;
}

export interface ChatAttachment {
  /** Of the file; of the message while the file has none. */
  id: string;
  name: string;
  /** In bytes; 0 when it isn't known. */
  size: number;
  mimeType: string;
  url?: string;
  thumbnailUrl?: string;
}

export type ChatCapabilities = Record<
  | 'reply'
  | 'translate'
  | 'forward'
  | 'edit'
  | 'delete'
  | 'deleteForEveryone'
  | 'info'
  | 'voice'
  | 'attach'
  | 'linkPreview',
  boolean
>;

export interface ChatActionResult {
  ok: boolean;
  reason?: string;
}

/** What a screen hands to the chat view: the messages, and what one may do with them. */
export interface ChatAdapter {
  /** Empty when nobody is signed in. */
  myId: string;
  capabilities: ChatCapabilities;
  /** Oldest first. */
  items: ChatItem[];
  /** Of the others who are writing now; empty for somebody without a name. */
  typingNames: string[];
  /** The person typed in the composer. */
  onTyping(): void;
  canWrite: boolean;
  canEdit(item: ChatItem): boolean;
  canDelete(item: ChatItem): boolean;
  send(
    text: string,
    options: { replyToId: string | null; linkPreview?: LinkPreview | null },
  ): Promise<ChatActionResult>;
  edit(id: string, text: string): Promise<ChatActionResult>;
  remove(id: string): Promise<ChatActionResult>;
  translate(item: ChatItem, language: string): Promise<ChatActionResult>;
  /** Always the same function, so that what uses it need not be made anew with every message. */
  getById(id: string): ChatItem | undefined;
  /** Also one that is older than all `items`. Not in the chats of meetings. */
  findStored?(id: string): Promise<ChatItem | undefined>;
  /** Only in the chats of meetings. */
  attach?(files: File[]): Promise<ChatActionResult>;
  /** Older pages, only in the chats of meetings. */
  paginacion?: { hayMas: boolean; trayendo: boolean; cargarMas(): void };
}

/** Choosing several messages to act on them together. */
export interface ChatSelection {
  active: boolean;
  isSelected(id: string): boolean;
  isDisabled(id: string): boolean;
  onToggle(item: ChatItem): void;
  /** Starts selecting, with this message as the first. */
  onEnter(item: ChatItem): void;
}

/** What may be done with a message from its menu; an entry without its callback isn't offered. */
export interface ChatItemActions {
  onTranslate?(item: ChatItem): void;
  onForward?(item: ChatItem): void;
  onInfo?(item: ChatItem): void;
  /** Without it the message is removed at once. */
  onDelete?(item: ChatItem): void;
}

export type AttachmentSource = 'gallery' | 'document';

export interface VoiceNote {
  audio: File;
  seconds: number;
  replyToId: string | null;
}

export interface ChatViewProps extends ChatItemActions {
  adapter: ChatAdapter;
  /** The conversation in which a text that was begun is found again. */
  draftOf?: string;
  renderBody(item: ChatItem): ReactNode;
  /** The quote in a message that answers another. Without `onJump` it leads nowhere. */
  renderReplyPreview?(item: ChatItem, onJump?: () => void): ReactNode;
  /** Answers, as soon as the person has chosen, whether there is anything to send. */
  onPickAttachment?(source: AttachmentSource, replyToId: string | null): Promise<boolean>;
  /** Files that were dropped on the composer or pasted into it. */
  onDropFiles?(files: File[], replyToId: string | null): void;
  /** Answers whether it was sent; otherwise the person is asked what becomes of it. */
  onSendVoice?(note: VoiceNote): Promise<boolean>;
  onLoadMore?(): void;
  hasMore?: boolean;
  loadingMore?: boolean;
  /** The newest messages are still being read. */
  isOpening?: boolean;
  /** What is older than this message isn't needed any more, until somebody scrolls up to it. */
  onKeepFrom?(id: string): void;
  selection?: ChatSelection;
  /** What there is to say of files, above the composer. */
  notice?: ReactNode;
  /** Why nobody can write here, in place of the composer. */
  closed?: string;
  /** Takes the composer's place while messages are being selected. */
  selectionBar?: ReactNode;
  /** Shows pictures that follow each other as one grid, drawn by `renderImageGroup`. */
  groupImages?: boolean;
  renderImageGroup?(items: ChatItem[]): ReactNode;
}

export interface ConversationItemBodyProps {
  item: ConversationItem;
  onUpdateMessage(id: string, changes: Partial<MessageRow>): void;
}

export interface MediaMessageBodyProps {
  item: ConversationItem;
}

interface FileMessageProps {
  message: MessageRow;
  /** One's own. */
  isLocal: boolean;
  onContextMenu?(event: MouseEvent): void;
}

export interface DocumentMessageProps extends FileMessageProps {
  /** Of a file shared in a meeting. */
  downloadUrl?: string;
}

export type VideoMessageProps = DocumentMessageProps;

export interface ImageMessageProps extends DocumentMessageProps {
  /** In pixels, like the next. */
  maxWidth?: number;
  maxHeight?: number;
  square?: boolean;
}

export interface LocationMessageProps {
  latitude: number;
  longitude: number;
  isLocal: boolean;
  onContextMenu?(event: MouseEvent): void;
}

/** A run of pictures, drawn as one grid. */
export interface ImageGroupGridProps extends Omit<ChatItemActions, 'onTranslate'> {
  items: ConversationItem[];
}

export interface LinkPreviewCardProps {
  /** A received one names its picture by the file that the sender uploaded. */
  preview: Partial<LinkPreview> & { thumbnail_file_id?: string };
  /** Of one's own message, or of the text that is being written. */
  isLocal?: boolean;
  /** Shows a button that takes the card away. */
  onRemove?(): void;
  /** Inside a bubble instead of above a composer. */
  inMessage?: boolean;
  groupId?: string;
}

export interface RepliedMessagePreviewProps {
  repliedToId: string;
  /** The quoted message, when the chat holds it already. Null where there is nowhere else to look. */
  loaded?: ChatItem | null;
  /** Of the other person, or the group. */
  contactName: string;
  onJump?(): void;
  isMine?: boolean;
}

export interface TranslateToModalProps {
  visible: boolean;
  /** Code of the message's language, which isn't offered. */
  idiomaDeOrigen?: string | null;
  onClose(): void;
  onElegir(language: string): void;
}

export interface ForwardModalProps {
  visible: boolean;
  messageCount: number;
  onClose(): void;
  /** Users and groups, in the order in which they were chosen. */
  onForward(recipientIds: string[]): void;
}

export interface DeleteOptionsModalProps {
  visible: boolean;
  messageCount: number;
  canDeleteForEveryone: boolean;
  onClose(): void;
  onDeleteForMe(): void;
  onDeleteForEveryone(): void;
}

export interface MessageInfoModalProps {
  visible: boolean;
  message: MessageRow | null;
  onClose(): void;
}
