import { sanitizeLinkPreview } from '../../../conversations';
import { asRecord, isTrustedHost } from '../../../core/net';
import { serviceNow } from '../../../core/times';
import type {
  AttachResult,
  MeetingChatAttachment,
  MeetingChatChange,
  MeetingChatMessage,
  MeetingFileInfo,
  UploadRefusal,
} from './records';

type Fields = Record<string, unknown>;

/** Null for what is no message of this meeting. */
export function parseLiveMeetingMessage(
  payload: unknown,
  meetingId: string,
): MeetingChatMessage | null {
  const fields = asRecord(payload);
  if (fields.conversation_type !== 'meeting' || fields.meeting_id !== meetingId) return null;
  return readMessage(fields, meetingId, serviceNow());
}

/** Null also for a message that was deleted. */
export function parseMeetingHistoryRow(row: unknown, meetingId: string): MeetingChatMessage | null {
  const fields = asRecord(row);
  const isDeleted = fields.deleted_for_everyone === true || fields.is_deleted === true;
  if (fields.group_id !== meetingId || isDeleted) return null;
  const answered = text(fields.replied_to_message_id) ?? fields.reply_to_id;
  return readMessage({ ...fields, replied_to_message_id: answered }, meetingId, 0);
}

function readMessage(
  fields: Fields,
  meetingId: string,
  unknownTime: number,
): MeetingChatMessage | null {
  const id = text(fields.id);
  const senderId = text(fields.sender_id);
  if (id === undefined || senderId === undefined) return null;
  return {
    id,
    meetingId,
    author: {
      id: senderId,
      name: text(fields.sender_username) ?? '',
      kind: fields.is_guest === true ? 'guest' : 'user',
    },
    text: text(fields.text) ?? '',
    sentAt: number(fields.sent_at) ?? unknownTime,
    state: 'sent',
    repliedToId: text(fields.replied_to_message_id) ?? null,
    attachment: readMeetingAttachment(fields),
    linkPreview: sanitizeLinkPreview(fields.link_preview) ?? undefined,
  };
}

const TYPES = new Map<unknown, string>([
  ['image', 'image/*'],
  ['video', 'video/*'],
  ['audio', 'audio/*'],
]);

/** The session's token goes along with a download: another host's address is never kept. */
function readMeetingAttachment(fields: Fields): MeetingChatAttachment | undefined {
  const address = text(fields.file_url);
  const isPath = address?.includes('/') ?? false;
  const fileId =
    text(fields.file_id) ||
    (!isPath && address) ||
    text(asRecord(fields.metadata).file_id) ||
    undefined;
  if (!fileId) return undefined;
  return {
    fileId,
    name: '',
    size: 0,
    mimeType: TYPES.get(fields.message_type ?? fields.type) ?? '',
    url:
      (isPath && ownAddress(address)) ||
      `/api/messaging/files/download/${encodeURIComponent(fileId)}`,
    thumbnailUrl: ownAddress(text(fields.thumbnail_url)),
  };
}

function ownAddress(address: string | undefined): string | undefined {
  return address?.startsWith('/') || (address && isTrustedHost(address)) ? address : undefined;
}

export function parseMeetingCorrection(
  payload: unknown,
  meetingId: string,
): MeetingChatChange | null {
  const { message_id, meeting_id, new_text, edited_at } = asRecord(payload);
  const id = text(message_id);
  const texto = text(new_text);
  if (!id || meeting_id !== meetingId || texto === undefined) return null;
  return { tipo: 'corregido', id, texto, editadoEn: number(edited_at) };
}

export function parseMeetingRemoval(payload: unknown, meetingId: string): MeetingChatChange | null {
  const { message_id, meeting_id } = asRecord(payload);
  const id = text(message_id);
  return id && meeting_id === meetingId ? { tipo: 'quitado', id } : null;
}

const UPLOAD_REFUSALS = new Map<unknown, UploadRefusal>([
  ['not_in_meeting', 'not-in-meeting'],
  ['in_lobby', 'in-lobby'],
  ['chat_closed', 'files-closed'],
  ['files_closed', 'files-closed'],
  ['cancelled_meeting', 'cancelled'],
  ['meeting_not_found', 'no-such-meeting'],
]);

export function toUploadRefusal(error: unknown): UploadRefusal {
  return UPLOAD_REFUSALS.get(error) ?? 'failed';
}

export function parseMeetingUploadAnswer(isOk: boolean, body: unknown): AttachResult {
  const answer = asRecord(body);
  const fileId = text(answer.file_id);
  if (!isOk || answer.success === false) {
    return { ok: false, refusal: toUploadRefusal(answer.error) };
  }
  if (!fileId) return { ok: false, refusal: 'failed' };
  const { filename, file_size, mime_type } = asRecord(answer.metadata);
  return {
    ok: true,
    attachment: {
      fileId,
      name: text(filename) ?? '',
      size: number(file_size) ?? 0,
      mimeType: text(mime_type) ?? '',
      url: text(answer.file_url),
      thumbnailUrl: text(answer.thumbnail_url),
      expiresAt: parseTimeValue(answer.expires_at),
    },
  };
}

export function parseMeetingFileInfo(body: unknown): MeetingFileInfo | undefined {
  const file = asRecord(asRecord(body).file);
  const id = text(file.id);
  if (!id) return undefined;
  return {
    id,
    name: text(file.file_name) ?? '',
    size: number(file.file_size) ?? 0,
    mimeType: text(file.mime_type) ?? '',
    uploadedBy: text(file.uploaded_by),
    meetingId: text(file.meeting_id),
    uploadedAt: parseTimeValue(file.uploaded_at),
    expiresAt: parseTimeValue(file.expires_at),
    expired: file.is_expired === true || file.file_exists === false,
  };
}

/** Milliseconds, or a date as text. */
export function parseTimeValue(value: unknown): number | undefined {
  return number(typeof value === 'string' ? Date.parse(value) : value);
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

function number(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}
