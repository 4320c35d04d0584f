import { sanitizeLinkPreview } from '../../../conversations';
import { asRecord, finiteNumber, isTrustedHost, nonEmptyText, readName } from '../../../core/net';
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
  const answered = nonEmptyText(fields.replied_to_message_id) ?? fields.reply_to_id;
  return readMessage({ ...fields, replied_to_message_id: answered }, meetingId, 0);
}

function readMessage(
  fields: Fields,
  meetingId: string,
  unknownTime: number,
): MeetingChatMessage | null {
  const id = nonEmptyText(fields.id);
  const senderId = nonEmptyText(fields.sender_id);
  if (!id || !senderId) return null;
  return {
    id,
    meetingId,
    author: {
      id: senderId,
      name: readName(fields.sender_username) ?? '',
      kind: fields.is_guest === true ? 'guest' : 'user',
    },
    text: nonEmptyText(fields.text) ?? '',
    sentAt: finiteNumber(fields.sent_at) ?? unknownTime,
    state: 'sent',
    repliedToId: nonEmptyText(fields.replied_to_message_id) ?? null,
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
  const address = nonEmptyText(fields.file_url);
  const isPath = address?.includes('/') ?? false;
  const fileId =
    nonEmptyText(fields.file_id) ??
    (isPath ? undefined : address) ??
    nonEmptyText(asRecord(fields.metadata).file_id);
  if (!fileId) return undefined;
  return {
    fileId,
    name: '',
    size: 0,
    mimeType: TYPES.get(fields.message_type ?? fields.type) ?? '',
    url:
      (isPath && ownAddress(address)) ||
      `/api/messaging/files/download/${encodeURIComponent(fileId)}`,
    thumbnailUrl: ownAddress(nonEmptyText(fields.thumbnail_url)),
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
  const id = nonEmptyText(message_id);
  if (!id || meeting_id !== meetingId || typeof new_text !== 'string') return null;
  return { tipo: 'corregido', id, texto: new_text, editadoEn: finiteNumber(edited_at) };
}

export function parseMeetingRemoval(payload: unknown, meetingId: string): MeetingChatChange | null {
  const { message_id, meeting_id } = asRecord(payload);
  const id = nonEmptyText(message_id);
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
  const fileId = nonEmptyText(answer.file_id);
  if (!isOk || answer.success === false) {
    return { ok: false, refusal: toUploadRefusal(answer.error) };
  }
  if (!fileId) return { ok: false, refusal: 'failed' };
  const { filename, file_size, mime_type } = asRecord(answer.metadata);
  return {
    ok: true,
    attachment: {
      fileId,
      name: readName(filename) ?? '',
      size: finiteNumber(file_size) ?? 0,
      mimeType: nonEmptyText(mime_type) ?? '',
      url: nonEmptyText(answer.file_url),
      thumbnailUrl: nonEmptyText(answer.thumbnail_url),
      expiresAt: parseTimeValue(answer.expires_at),
    },
  };
}

export function parseMeetingFileInfo(body: unknown): MeetingFileInfo | undefined {
  const file = asRecord(asRecord(body).file);
  const id = nonEmptyText(file.id);
  if (!id) return undefined;
  return {
    id,
    name: readName(file.file_name) ?? '',
    size: finiteNumber(file.file_size) ?? 0,
    mimeType: nonEmptyText(file.mime_type) ?? '',
    uploadedBy: nonEmptyText(file.uploaded_by),
    meetingId: nonEmptyText(file.meeting_id),
    uploadedAt: parseTimeValue(file.uploaded_at),
    expiresAt: parseTimeValue(file.expires_at),
    expired: file.is_expired === true || file.file_exists === false,
  };
}

/** Milliseconds, or a date as text. */
export function parseTimeValue(value: unknown): number | undefined {
  return finiteNumber(typeof value === 'string' ? Date.parse(value) : value);
}
