import type { SentLinkPreview } from '../../../conversations';

/** A message of a meeting's chat. Times are in milliseconds. */
export interface MeetingChatMessage {
  id: string;
  meetingId: string;
  /** The name is empty when it isn't known. */
  author: { id: string; name: string; kind: 'user' | 'guest' };
  /** Empty for a file alone. */
  text: string;
  /** By the service's clock. */
  sentAt: number;
  state: 'sent';
  repliedToId: string | null;
  attachment?: MeetingChatAttachment;
  linkPreview?: SentLinkPreview;
  /** It was corrected while this window looked. */
  edited?: true;
}

export interface MeetingChatAttachment {
  fileId: string;
  /** Empty when it isn't known, like the type. */
  name: string;
  /** In bytes; 0 when it isn't known. */
  size: number;
  mimeType: string;
  url?: string;
  thumbnailUrl?: string;
  expiresAt?: number;
}

/** What the service says of a shared file. */
export interface MeetingFileInfo {
  id: string;
  name: string;
  size: number;
  mimeType: string;
  uploadedBy?: string;
  meetingId?: string;
  uploadedAt?: number;
  expiresAt?: number;
  expired: boolean;
}

export type MeetingChatChange =
  | { tipo: 'corregido'; id: string; texto: string; editadoEn?: number }
  | { tipo: 'quitado'; id: string };

export interface HistoryPage {
  limit: number;
  /** From the newest message. */
  offset: number;
}

export type HistoryRefusal = 'not-allowed' | 'rejected';
export type SendRefusal = 'not-allowed' | 'cancelled' | 'no-such-meeting' | 'rejected';
export type UploadRefusal =
  'not-in-meeting' | 'in-lobby' | 'files-closed' | 'cancelled' | 'no-such-meeting' | 'failed';

export type HistoryResult =
  /** Oldest first. A page may have held more than could be read of it. */
  { ok: true; value: MeetingChatMessage[]; rows: number } | { ok: false; reason: HistoryRefusal };
export type SendResult = { ok: true } | { ok: false; reason: SendRefusal };
export type AttachResult =
  | { ok: true; attachment: MeetingChatAttachment }
  /** After a break the same file may be given again. */
  | { ok: false; refusal: UploadRefusal; isBreak?: true };
export type EditResult = { ok: true } | { ok: false; reason: 'edit-window' | 'rejected' };
export type RemoveResult = { ok: true } | { ok: false; reason: 'rejected' };
