import type { MessageRow } from '../../../../bridge';
import { logger } from '../../../core/log';
import { asRecord } from '../../../core/net';
import { currentAccountId } from '../../../core/session';
import { serviceNow } from '../../../core/times';
import { watchAccount } from '../../../store';
import { applyMeetingChatMessage, readMeetingConversations } from '../../meetingChats';
import {
  acknowledge,
  type IncomingChatMessage,
  isMeetingMessage,
  messagesService,
  readIncomingMessage,
} from '../../messages';
import { synchroniseSoon } from '../../neededFromAbove';
import { syncService } from '../../sync';
import { downloadAttachment } from './attachments';
import type { HandlerNeeds } from './needs';
import { notifyOfMessage } from './notices';
import { showInOpenConversation, showTranslation } from './openMessages';
import { orFetchLater } from './orFetchLater';

export async function newMessage(needs: HandlerNeeds, payload: unknown): Promise<void> {
  const { get } = needs;
  const message = readIncomingMessage(payload);
  if (!message) return;
  if (isMeetingMessage(message)) {
    listMeetingMessage(needs, message);
    return;
  }
  const row = await orFetchLater(() => messagesService.receiveMessage(message));
  if (!row) return;
  // The service repeats what it has no receipt of, though the person may have read it elsewhere by now.
  if (!row.read) notifyOfMessage(message, get().currentConversation?.id ?? null);
  await showInOpenConversation(needs, [row]);
  needs.catchUp([row]);
  void showTranslation(needs.set, row);
  await downloadAttachment(needs, message, row.conversation_id);
}

/** What the service kept while this client was away. */
export async function pendingMessages(needs: HandlerNeeds, payload: unknown): Promise<void> {
  const { messages } = asRecord(payload);
  const records = Array.isArray(messages) ? messages : [payload];
  const pending = records.map(readIncomingMessage).filter((message) => message !== null);
  if (pending.length === 0) {
    logger.messaging.log('📦 [pending_messages] Sin mensajes pendientes');
    return;
  }
  logger.messaging.log('📦 [pending_messages] Procesando', pending.length, 'pendientes');
  const isSameAccount = watchAccount();
  const rows: MessageRow[] = [];
  for (const message of pending) {
    if (!isSameAccount()) return;
    try {
      if (isMeetingMessage(message)) {
        listMeetingMessage(needs, message);
      } else {
        const row = await orFetchLater(() => messagesService.receiveMessage(message));
        if (row) rows.push(row);
      }
      // Also what has no place here: otherwise it would come again with every connection.
      acknowledge(message);
    } catch (error) {
      logger.messaging.error('📦 [pending_messages] Error procesando pendiente:', error);
    }
  }
  await showInOpenConversation(needs, rows);
  needs.catchUp(rows);
  for (const row of rows) void showTranslation(needs.set, row);
}

/** By the ids of meetings that the list lacks: when a synchronisation was asked to bring them. */
const missedSince = new Map<string, number>();

/** The chats of meetings are not kept on this computer, only the newest message of each. */
function listMeetingMessage({ get }: HandlerNeeds, message: IncomingChatMessage): void {
  const myId = currentAccountId();
  const { meeting_id } = message;
  if (meeting_id) fetchUnlessListed(meeting_id);
  const hasFile = Boolean(message.file_id || message.file_url);
  const isNews = applyMeetingChatMessage(myId, {
    meetingId: message.meeting_id ?? '',
    id: message.id,
    preview: message.text || (hasFile ? '📎 Archivo' : ''),
    sentAt: message.sent_at ?? serviceNow(),
    isMine: message.sender_id === myId,
  });
  if (isNews) void get().reloadGroupsAndMeetings();
}

/** It may have been planned on another device, or the person was invited to it. */
function fetchUnlessListed(meetingId: string): void {
  if (readMeetingConversations(currentAccountId()).some(({ id }) => id === meetingId)) {
    missedSince.delete(meetingId);
    return;
  }
  const askedAt = missedSince.get(meetingId) ?? Date.now();
  missedSince.set(meetingId, askedAt);
  // One that has ended since then didn't bring it, and no other will.
  if ((syncService.getState().lastSyncTime ?? 0) <= askedAt) synchroniseSoon();
}
