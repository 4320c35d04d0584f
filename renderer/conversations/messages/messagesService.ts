import type { MessageRow } from '../../../bridge';
import { withinTime } from '../../core/helpers';
import { logFailure, logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import { contactsService } from '../../people';
import { MessagesDatabase, type StoredConversation } from '../../store';
import {
  deleteMessageForEveryone,
  deleteMessageForMe,
  editMessage,
  handleMessageDeleted,
  handleMessageEdited,
} from './changes';
import { currentUserHelper } from './currentUser';
import type { IncomingChatMessage } from './incomingMessage';
import { formatMessageTime, formatMessageTimeDetailed } from './messageTimes';
import { nameStrangers } from './peerName';
import { markAsRead, markConversationAsRead } from './readReceipts';
import { receiveMessage, translateReceived } from './receiver';
import {
  retryPendingMessages,
  sendFileMessage,
  sendGroupFileMessage,
  sendGroupMessage,
  sendMessage,
} from './sender';
import { repeatUnconfirmed } from './unconfirmed';

/** A service that is slow to name the contacts must not hide the chats. */
const CONTACTS_WAIT_MS = 500;

const database = MessagesDatabase.getInstance();

/**
 * Everything that a window does with messages, over the database and the service. What fails is
 * logged and rejects, unless the operation says otherwise.
 */
export const messagesService = {
  init: () => logFailure('Error inicializando:', init),

  sendMessage,
  sendGroupMessage,
  sendFileMessage,
  sendGroupFileMessage,
  retryPendingMessages,
  repeatUnconfirmed,

  receiveMessage: (message: IncomingChatMessage) =>
    logFailure('Error procesando mensaje recibido:', () => receiveMessage(message)),
  translateReceived,
  markAsDelivered: (id: string) =>
    logFailure('Error marcando como entregado:', () => database.updateMessageDelivered(id)),
  markAsRead: (id: string, senderId: string) =>
    logFailure('Error marcando como leído:', () => markAsRead(id, senderId)),
  markConversationAsRead: (id: string) =>
    logFailure('Error marcando conversación como leída:', () => markConversationAsRead(id)),

  /** One page, oldest first; the newest has the offset 0. */
  getMessages: (conversationId: string, pageSize = 50, offset = 0): Promise<MessageRow[]> =>
    logFailure('Error obteniendo mensajes:', () =>
      database.getMessages(conversationId, pageSize, offset),
    ),
  getMessagesCount: (conversationId: string) => database.getMessagesCount(conversationId),
  getMessage: (id: string) => database.getMessage(id),

  /** Those with one other person, under the names that these have now, or had before it was told. */
  getConversations: (onLateNames?: () => void) =>
    logFailure('Error obteniendo conversaciones:', () => getConversations(onLateNames)),
  getConversation: (id: string) => database.getConversation(id),
  getConversationByUserId(userId: string): Promise<StoredConversation | null> {
    const myId = currentUserHelper.getCurrentUserId();
    return database.getConversation(currentUserHelper.getConversationId(myId, userId));
  },
  searchConversations: (text: string) =>
    logFailure('Error buscando conversaciones:', () => database.searchConversations(text)),
  clearConversation: (id: string) =>
    logFailure('Error vaciando conversación:', async () => {
      await database.clearConversation(id);
      logger.messaging.log('Conversación vaciada:', id);
    }),
  deleteConversation: (id: string) =>
    logFailure('Error eliminando conversación:', async () => {
      await database.deleteConversation(id);
      logger.messaging.log('Conversación eliminada:', id);
    }),

  editMessage,
  handleMessageEdited: (...edit: Parameters<typeof handleMessageEdited>) =>
    logFailure('Error procesando mensaje editado:', () => handleMessageEdited(...edit)),
  deleteMessageForMe: (id: string) =>
    logFailure('Error borrando mensaje para mí:', () => deleteMessageForMe(id)),
  deleteMessageForEveryone: (id: string) =>
    logFailure('Error borrando mensaje para todos:', () => deleteMessageForEveryone(id)),
  handleMessageDeleted: (id: string) =>
    logFailure('Error procesando mensaje borrado:', () => handleMessageDeleted(id)),

  formatMessageTime,
  formatMessageTimeDetailed,
};

async function init(): Promise<void> {
  await database.init();
  const { userId } = currentUserHelper.loadUserData();
  if (!userId) {
    logger.messaging.log('[MessagesService] Sin sesión: no se abre el socket de mensajería');
    return;
  }
  // What is stored can be read meanwhile. It tells of a failure itself, and comes up later by itself.
  messagingSocketService.connect().catch(() => {});
}

async function getConversations(onLateNames = () => {}): Promise<StoredConversation[]> {
  const rows = await database.getConversations();
  const asked = contactsService.getContacts();
  const contacts = await withinTime(asked, CONTACTS_WAIT_MS).catch(() => {
    asked.then(onLateNames, () => {});
    return undefined;
  });
  const known = new Map(contacts?.map((contact) => [contact.odooId, contact]));
  const named = await Promise.all(
    rows.map(async (stored) => {
      const { username, displayName } = known.get(stored.user_id) ?? {};
      // The first message of a conversation brings only the name of an account.
      const row = { ...stored, display_name: stored.display_name || displayName };
      if (!username || username === row.username) return row;
      // The next list tries again what could not be stored.
      await database.updateConversationUsername(row.id, username).catch(() => {});
      return { ...row, username };
    }),
  );
  if (contacts) {
    const strangers = named.filter(({ user_id }) => !known.has(user_id));
    void nameStrangers(strangers).then((areNamed) => areNamed && onLateNames());
  }
  return named;
}
