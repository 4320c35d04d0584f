import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { currentAccountId } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { getAutoTranslate } from '../../core/storage';
import { holdAccount, MessagesDatabase } from '../../store';
import {
  getAutoTranslateTarget,
  hasWords,
  knownSenderLanguage,
  languageDetection,
  senderPreferredLanguage,
  translationService,
} from '../languages';
import { currentUserHelper } from './currentUser';
import { createQueue } from './fewAtOnce';
import { type IncomingChatMessage, toMessageRow } from './incomingMessage';
import { storedAddressCard } from './linkPreviewService';
import { inTurn } from './messageTurns';
import { refreshConversationUsername } from './peerName';

const MIN_DETECTION_CONFIDENCE = 0.3;
/** As long as nobody knows what the writer speaks: a wrong guess would stay, and be translated from. */
const MIN_CONFIDENCE_ALONE = 0.6;

const database = MessagesDatabase.getInstance();

/**
 * A connection that comes back may bring thousands at the same moment. All at once, they would keep
 * the window from answering.
 */
const takePlace = createQueue(8);
const takeTranslator = createQueue(8);

/** Stores a message and says that it is here. Answers what there is to show. */
export function receiveMessage(message: IncomingChatMessage): Promise<MessageRow | null> {
  return inTurn(message.id, () => takePlace(() => receive(message)));
}

async function receive(message: IncomingChatMessage): Promise<MessageRow | null> {
  const checkAccount = holdAccount();
  const myId = currentUserHelper.getCurrentUserId();
  const row = toMessageRow(message, myId);
  if (!row) {
    logger.messaging.warn('Mensaje directo sin otro participante, se descarta:', message.id);
    return null;
  }
  const stored = await database.getMessageById(row.id);
  let shown: MessageRow | null;
  if (stored) {
    shown = await completeStored(stored, row, message.sent_at);
  } else {
    const known = { ...row, ...(await detectLanguage(row)) };
    checkAccount();
    // It may have been deleted meanwhile.
    shown = (await database.insertUnknownMessage(known)) ? known : null;
    if (!row.group_id) {
      const otherUserId = row.is_local ? row.receiver_id : row.sender_id;
      void refreshConversationUsername(row.conversation_id, otherUserId, row.sender_username);
    }
  }
  if (!row.is_local) acknowledge(message);
  return shown;
}

/** So that the service delivers it no more. */
export function acknowledge(message: IncomingChatMessage): void {
  messagingSocketService.sendMessageDelivered({
    message_id: message.id,
    sender_id: message.sender_id ?? '',
    group_id: message.group_id ?? undefined,
  });
}

/**
 * It came before, with a synchronisation or from here: the service may know more of it by now. It may
 * also have been deleted before it came, or carry the id of somebody else's message.
 */
async function completeStored(
  stored: MessageRow,
  received: MessageRow,
  sentAt: number | null,
): Promise<MessageRow | null> {
  const { conversation_id, sender_id } = received;
  const isSame = stored.conversation_id === conversation_id && stored.sender_id === sender_id;
  if (!isSame || stored.deleted_at) return null;
  const { file_id, file_url, thumbnail_url, metadata, expires_at } = received;
  const file = { file_id, file_url, thumbnail_url, metadata, expires_at };
  // A synchronisation brings no card: what stands there may only name the link.
  const hasCard = stored.link_preview && stored.link_preview !== storedAddressCard(stored.text);
  const link_preview = hasCard || stored.text !== received.text ? null : received.link_preview;
  const known = { ...file, link_preview, sent_at: sentAt, delivered: received.delivered || null };
  const news = Object.fromEntries(
    Object.entries(known).filter(
      ([column, value]) => value !== null && value !== stored[column as keyof MessageRow],
    ),
  );
  if (Object.keys(news).length > 0) await database.updateMessage(stored.id, news);
  return { ...stored, ...news };
}

/** Never rejects: a message in an unknown language is better than none. */
export async function detectLanguage(
  row: MessageRow,
  languageOf = knownSenderLanguage,
): Promise<Partial<MessageRow>> {
  if (!isForeignText(row)) return {};
  try {
    const hint = await languageOf(row);
    const detected = await languageDetection.detectLanguageWithDisambiguation(row.text, hint);
    const least = hint ? MIN_DETECTION_CONFIDENCE : MIN_CONFIDENCE_ALONE;
    if (!detected || detected.confidence < least) return {};
    return {
      detected_language: detected.language,
      detection_confidence: detected.confidence,
    };
  } catch (error) {
    logger.messaging.error('❌ [MessageReceiver] Error detectando idioma:', error);
    return {};
  }
}

/** What is on its way: a text that has just come may be shown in a chat that opens. */
const translating = new Map<string, Promise<Partial<MessageRow> | null>>();

/**
 * Puts a received text into the person's own language when they wish it, once it is stored and shown:
 * the engine may be slow. Answers what that changes in its row, if anything. Never rejects.
 */
export function translateReceived(row: MessageRow): Promise<Partial<MessageRow> | null> {
  const language = getAutoTranslate() && getAutoTranslateTarget();
  if (!language || !isForeignText(row) || isSettled(row, language)) return Promise.resolve(null);
  const key = [currentAccountId(), row.id, row.text, language].join(' ');
  const running =
    translating.get(key) ?? translateInto(language, row).finally(() => translating.delete(key));
  translating.set(key, running);
  return running;
}

/** What stayed as it was is kept as its own translation: to ask again for it would change nothing. */
function isSettled(
  { text, translated_text, translated_to }: MessageRow,
  language: string,
): boolean {
  return Boolean(translated_text) && (translated_text !== text || translated_to === language);
}

async function translateInto(
  language: string,
  row: MessageRow,
): Promise<Partial<MessageRow> | null> {
  const { text } = row;
  const checkAccount = holdAccount();
  try {
    // In a short text the writer's language is a guess, too: the reader's own counts more.
    if (await languageDetection.mayBeIn(language, text)) return null;
    return await takeTranslator(async () => {
      checkAccount();
      const { detected_language: source } = row.detected_language
        ? row
        : await detectLanguage(row, senderPreferredLanguage);
      checkAccount();
      if (!source || source === language) return null;
      const translation = await translationService.translate(text, source, language);
      checkAccount();
      if (!translation.ok && translation.reason === 'failed') return null;
      const isChanged = translation.ok && translation.text.trim() !== text.trim();
      return database.storeTranslation(row, {
        text: isChanged ? translation.text : text,
        language,
      });
    });
  } catch (error) {
    logger.messaging.error('❌ [MessageReceiver] Error auto-traduciendo:', error);
    return null;
  }
}

function isForeignText({ is_local, deleted_at, message_type, text }: MessageRow): boolean {
  return !is_local && !deleted_at && message_type === 'text' && hasWords(text);
}
