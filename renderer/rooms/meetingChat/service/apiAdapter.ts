import type { LinkPreview } from '../../../../bridge';
import { fetchPreviewPicture, fileService, toWirePreview } from '../../../conversations';
import { API_FILES_UPLOAD, UPLOAD_TIMEOUT_MS } from '../../../core/constants';
import { withinTime } from '../../../core/helpers';
import { logger } from '../../../core/log';
import { apiClient, asList, asRecord, hasAnswer, nonEmptyText } from '../../../core/net';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../../core/sockets';
import { serviceNow } from '../../../core/times';
import { watchAccount } from '../../../store';
import { seedMeetingFileInfo } from './fileInfo';
import {
  parseLiveMeetingMessage,
  parseMeetingCorrection,
  parseMeetingHistoryRow,
  parseMeetingRemoval,
  parseMeetingUploadAnswer,
  toUploadRefusal,
} from './readMessages';
import type {
  AttachResult,
  EditResult,
  HistoryPage,
  HistoryResult,
  MeetingChatChange,
  MeetingChatMessage,
  RemoveResult,
  SendRefusal,
  SendResult,
} from './records';
import { askMeetingChat, readJson } from './request';

export const MEETING_CHAT_PAGE_SIZE = 50;
/** The most that the service answers at once. */
const MAX_HISTORY_PAGE = 100;
const SEND_ACK_TIMEOUT_MS = 10_000;
/** The network may take everything and answer nothing, and somebody waits to hear of their message. */
const PAGE_TIMEOUT_MS = 5000;

interface MeetingText {
  meetingId: string;
  text: string;
  replyToId?: string | null;
  linkPreview?: LinkPreview | null;
}

type Uploaded = Extract<AttachResult, { ok: true }>;

const REJECTED = { ok: false, reason: 'rejected' } as const;
const BROKEN = { ok: false, refusal: 'failed', isBreak: true } as const;
const SEND_REFUSALS = new Map<string | undefined, SendRefusal>([
  ['chat_closed', 'not-allowed'],
  ['not_in_meeting', 'not-allowed'],
  ['in_lobby', 'not-allowed'],
  ['cancelled_meeting', 'cancelled'],
  ['meeting_not_found', 'no-such-meeting'],
]);

/** The chats of meetings as the service keeps them. Nothing here rejects. */
export class MeetingChatApiAdapter {
  readonly kind = 'api';
  /** A text without an answer may have arrived all the same: sent once more, it keeps its id. */
  private unanswered?: { text: string; id: string };
  /** The same for files that are sent once more after a break of the line. */
  private readonly unansweredFiles = new WeakMap<File, { id: string; upload: Uploaded }>();

  async history(
    meetingId: string,
    { limit, offset }: HistoryPage = { limit: MEETING_CHAT_PAGE_SIZE, offset: 0 },
  ): Promise<HistoryResult> {
    const count = Math.min(MAX_HISTORY_PAGE, limit >= 1 ? Math.floor(limit) : 1);
    const path = `/messaging/meetings/${encodeURIComponent(meetingId)}/messages`;
    // A service that isn't well for a moment must not close the chat of a whole meeting.
    const answer = await apiClient.get(`${path}?limit=${count}&offset=${Math.max(0, offset)}`, {
      on401: 'resource',
    });
    if (answer.status === 404) return { ok: false, reason: 'not-allowed' };
    if (!hasAnswer(answer) || (answer.success && answer.data === null)) {
      logger.messaging.warn('[ChatReunión] No se pudo pedir el histórico:', answer.error);
      return REJECTED;
    }
    if (!answer.success) {
      logger.messaging.warn(`[ChatReunión] El histórico contestó ${answer.status}`);
      return REJECTED;
    }
    const rows = asList(asRecord(answer.data).messages);
    const value = rows.flatMap((row) => parseMeetingHistoryRow(row, meetingId) ?? []).reverse();
    const lost = rows.length - value.length;
    if (lost > 0) {
      logger.messaging.warn(
        `[ChatReunión] ${lost} de ${rows.length} mensajes del histórico no se pudieron leer`,
      );
    }
    return { ok: true, value, rows: rows.length };
  }

  /** Resolves once the service has the text, or won't take it. Nothing waits for a connection. */
  async send({ meetingId, text, replyToId, linkPreview }: MeetingText): Promise<SendResult> {
    const trimmed = text.trim();
    if (!trimmed) return REJECTED;
    const isSameAccount = watchAccount();
    const canSend = () => messagingSocketService.isConnected() && isSameAccount();
    const preview = canSend()
      ? await toWirePreview(linkPreview, this.laMiniaturaDeLaReunion(meetingId))
      : undefined;
    // The picture of a link may have taken seconds.
    if (!canSend()) {
      logger.messaging.warn('[ChatReunión] Sin socket: no se manda nada');
      return REJECTED;
    }
    const sameText = JSON.stringify([meetingId, replyToId, trimmed]);
    const id = this.unanswered?.text === sameText ? this.unanswered.id : crypto.randomUUID();
    this.unanswered = { text: sameText, id };
    const answer = waitForAnswer(id);
    messagingSocketService.sendMessage({
      id,
      type: 'text',
      conversation_type: 'meeting',
      meeting_id: meetingId,
      text: trimmed,
      sent_at: serviceNow(),
      ...(replyToId && { replied_to_message_id: replyToId }),
      ...(preview && { link_preview: { ...preview } }),
    });
    const { hasArrived, motive } = await answer;
    if ((hasArrived || motive) && this.unanswered?.id === id) this.unanswered = undefined;
    if (hasArrived) return { ok: true };
    if (motive === 'duplicate_id') {
      logger.messaging.log('[ChatReunión] `duplicate_id`: ya estaba entregado');
      return { ok: true };
    }
    logger.messaging.warn(`[ChatReunión] El mensaje no llegó: ${motive ?? 'sin respuesta'}`);
    return { ok: false, reason: SEND_REFUSALS.get(motive) ?? 'rejected' };
  }

  /** Uploads a file and tells the others of it. Given again after a failure, it stays the same one. */
  async attach(meetingId: string, file: File): Promise<AttachResult> {
    const isSameAccount = watchAccount();
    const before = this.unansweredFiles.get(file);
    const answer = before?.upload ?? (await this.subirALaReunion(meetingId, file));
    if (!answer.ok) {
      logger.messaging.warn(`[ChatReunión] Subida rechazada: ${answer.refusal}`);
      return answer;
    }
    if (!isSameAccount()) return { ok: false, refusal: 'failed' };
    const { fileId, url, thumbnailUrl } = answer.attachment;
    seedMeetingFileInfo(answer.attachment);
    const id = before?.id ?? crypto.randomUUID();
    this.unansweredFiles.set(file, { id, upload: answer });
    // It is sent once the line is back.
    if (!messagingSocketService.isConnected()) return BROKEN;
    const taken = waitForAnswer(id);
    messagingSocketService.sendMessage({
      id,
      type: fileService.getMessageType(file.type, file.name),
      conversation_type: 'meeting',
      meeting_id: meetingId,
      file_id: fileId,
      file_url: url,
      thumbnail_url: thumbnailUrl,
      text: '',
      sent_at: serviceNow(),
    });
    // The person may have lost the right to share files while this one was on its way.
    const { hasArrived, motive } = await taken;
    if (hasArrived || motive === 'duplicate_id') return answer;
    if (!motive && (await this.newest(meetingId))?.some((one) => one.id === id)) return answer;
    logger.messaging.warn(`[ChatReunión] El archivo subió, pero no se admite: ${motive ?? ''}`);
    return motive ? { ok: false, refusal: toUploadRefusal(motive) } : BROKEN;
  }

  async subirALaReunion(meetingId: string, file: File): Promise<AttachResult> {
    const body = new FormData();
    body.append('file', file, file.name);
    body.append('message_type', fileService.getMessageType(file.type, file.name));
    body.append('meeting_id', meetingId);
    try {
      const request = { method: 'POST', body, timeoutMs: UPLOAD_TIMEOUT_MS } as const;
      const answer = await askMeetingChat(API_FILES_UPLOAD, request);
      if (answer.status >= 500) return BROKEN;
      return parseMeetingUploadAnswer(answer.ok, await readJson(answer));
    } catch (error) {
      logger.messaging.warn('[ChatReunión] La subida no llegó a salir:', error);
      return BROKEN;
    }
  }

  /** Gives those in the meeting a copy of a link's picture, so that nobody asks the page's host. */
  laMiniaturaDeLaReunion(meetingId: string) {
    return async (address: string): Promise<string | undefined> => {
      const picture = await fetchPreviewPicture(address);
      if (!picture?.size) return undefined;
      const file = new File([picture], 'preview.jpg', { type: picture.type });
      const answer = await this.subirALaReunion(meetingId, file);
      return answer.ok ? answer.attachment.fileId : undefined;
    };
  }

  async edit(_meetingId: string, messageId: string, text: string): Promise<EditResult> {
    const content = text.trim();
    if (!content) return REJECTED;
    try {
      const path = `/messages/${encodeURIComponent(messageId)}`;
      const answer = await askMeetingChat(path, { method: 'PATCH', body: { content } });
      if (answer.ok) return { ok: true };
      const { error } = asRecord(await readJson(answer));
      const cause = nonEmptyText(error) ?? '';
      logger.messaging.warn(`[ChatReunión] No se pudo corregir: ${cause || answer.status}`);
      return cause.includes('edit window') ? { ok: false, reason: 'edit-window' } : REJECTED;
    } catch (error) {
      logger.messaging.warn('[ChatReunión] La corrección no llegó a salir:', error);
      return REJECTED;
    }
  }

  /** Resolves once the service has taken the message away, or won't. */
  async remove(meetingId: string, messageId: string): Promise<RemoveResult> {
    if (!messagingSocketService.isConnected()) return REJECTED;
    const answer = waitForAnswer(messageId, 'message_deleted');
    const request = { message_id: messageId, deleter_id: '', meeting_id: meetingId };
    messagingSocketService.sendDeleteMessage(request);
    const { hasArrived, motive } = await answer;
    if (hasArrived) return { ok: true };
    // The service may refuse without a word, or tell the others alone: then the chat itself shows it.
    const newest = motive ? undefined : await this.newest(meetingId);
    if (newest?.every(({ id }) => id !== messageId)) return { ok: true };
    logger.messaging.warn(`[ChatReunión] No se pudo borrar: ${motive ?? 'sin respuesta'}`);
    return REJECTED;
  }

  /** Nothing when the service doesn't tell in time. */
  private async newest(meetingId: string): Promise<MeetingChatMessage[] | undefined> {
    const reading = this.history(meetingId, { limit: MAX_HISTORY_PAGE, offset: 0 });
    const page = await withinTime(reading, PAGE_TIMEOUT_MS).catch(() => REJECTED);
    return page.ok ? page.value : undefined;
  }

  /** Answers how to end it. */
  subscribe(
    meetingId: string,
    onMessage: (message: MeetingChatMessage) => void,
    onChange?: (change: MeetingChatChange) => void,
    onReconnect?: () => void,
  ): () => void {
    const tellChange = (change: MeetingChatChange | null) => {
      if (change) onChange?.(change);
    };
    return addListeners(messagingSocketService, {
      new_message: (payload: unknown) => {
        const message = parseLiveMeetingMessage(payload, meetingId);
        if (!message) return;
        // It has arrived after all: the same text is another message from now on.
        if (message.id === this.unanswered?.id) this.unanswered = undefined;
        onMessage(message);
      },
      message_edited: (payload: unknown) => tellChange(parseMeetingCorrection(payload, meetingId)),
      message_deleted: (payload: unknown) => tellChange(parseMeetingRemoval(payload, meetingId)),
      connect: () => onReconnect?.(),
    });
  }
}

interface SendAnswer {
  hasArrived: boolean;
  /** Why it was refused, if the service said so. */
  motive?: string;
}

/** The service sends every message to its writer, too. */
function waitForAnswer(
  id: string,
  success: 'new_message' | 'message_deleted' = 'new_message',
): Promise<SendAnswer> {
  return new Promise((resolve) => {
    const end = (answer: SendAnswer) => {
      clearTimeout(timer);
      stopListening();
      resolve(answer);
    };
    const timer = setTimeout(end, SEND_ACK_TIMEOUT_MS, { hasArrived: false });
    const isAboutIt = (fields: Record<string, unknown>) =>
      fields.id === id || fields.message_id === id;
    const stopListening = addListeners<MessagingEvents>(messagingSocketService, {
      [success](payload: unknown) {
        if (isAboutIt(asRecord(payload))) end({ hasArrived: true });
      },
      message_error(payload: unknown) {
        const { error } = asRecord(payload);
        if (!isAboutIt(asRecord(payload))) return;
        end({ hasArrived: false, motive: nonEmptyText(error) });
      },
    });
  });
}
