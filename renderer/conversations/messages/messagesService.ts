import type { MessageRow } from '../../../bridge';
import { withinTime } from '../../core/helpers';
import { logFailure, logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import { type Contact, untilContactsKnown } from '../../people';
import { MessagesDatabase, type StoredConversation, watchAccount } from '../../store';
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
  newFileMessage,
  retryPendingMessages,
  sendFileMessage,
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
  newFileMessage,
  sendFileMessage,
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

  /**
   * Those with one other person, or of them only these, under the names that people have now. Names that are
   * told later come with their conversations, and null for those that could not be had.
   */
  getConversations: (...wanted: Parameters<typeof getConversations>) =>
    logFailure('Error obteniendo conversaciones:', () => getConversations(...wanted)),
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

async function getConversations(
  onLateNames = (_named: StoredConversation[] | null) => {},
  ids?: readonly string[],
): Promise<StoredConversation[]> {
  if (ids?.length === 0) return [];
  const isSameAccount = watchAccount();
  const rows = await database.getConversations(ids);

  async function nameRows(contacts: readonly Contact[]): Promise<StoredConversation[]> {
    const known = new Map(contacts.map((contact) => [contact.odooId, contact]));
    const strangers = rows.filter(({ user_id }) => !known.has(user_id));
    void nameStrangers(strangers, onLateNames);
    return Promise.all(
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
  }

  const asked = untilContactsKnown();
  const contacts = await withinTime(asked, CONTACTS_WAIT_MS).catch(() => undefined);
  if (contacts) return nameRows(contacts);
  asked
    .then(async (late) => isSameAccount() && onLateNames(await nameRows(late)))
    .catch(() => onLateNames(null));
  return rows;
}
