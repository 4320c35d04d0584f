import { logger } from '../../core/log';
import { currentAccountId, sameAccount } from '../../core/session';
import { watchAccount } from '../../store';
import type { ConversationSummary } from '../conversationSummary';
import { meetingChatListRows } from '../meetingChats';
import { getGroupConversations, getListNews, messagesService } from '../messages';
import type { GetState, MessagesActions, SetState } from './messagesState';

type ListActions = Pick<
  MessagesActions,
  | 'init'
  | 'olvidarLaInicializacion'
  | 'loadConversations'
  | 'refreshConversation'
  | 'refreshConversationOf'
  | 'searchConversations'
  | 'clearConversation'
  | 'deleteConversation'
>;

interface Load {
  accountId: string | null;
  /** The database has been asked: what is stored from now on is not in the answer. */
  hasBegun: boolean;
  end: Promise<void>;
  /** For who asks after that. */
  next?: Promise<void>;
}

/** The list of conversations, from the database and the meetings' own list. */
export function createConversationList(set: SetState, get: GetState): ListActions {
  let initialisation: Promise<void> | undefined;
  let load: Load | undefined;

  async function start(isCurrent: () => boolean): Promise<void> {
    try {
      await messagesService.init();
      if (isCurrent()) set({ isInitialized: true });
    } catch (error) {
      logger.messaging.error('Error inicializando store de mensajes:', error);
      if (!isCurrent()) return;
      // The next who asks tries again: the database may have been shut.
      initialisation = undefined;
      set({ error: 'Error al inicializar mensajería' });
    }
  }

  async function read(begin: () => void): Promise<void> {
    const isSameAccount = watchAccount();
    const myId = currentAccountId() ?? '';
    try {
      await get().init();
      begin();
      const lists = await Promise.all([
        messagesService.getConversations(() => {
          if (isSameAccount()) void get().loadConversations();
        }),
        getGroupConversations(myId),
        meetingChatListRows(myId),
      ]);
      if (!isSameAccount()) return;
      const conversations = mergeConversationLists(...lists);
      logger.messaging.log('📊 [MessagesStore] Total:', conversations.length, 'conversaciones');
      set({
        conversations,
        isLoading: false,
        ...(conversations.length > 0 && { laPrimeraCargaFallo: false }),
      });
    } catch (error) {
      logger.messaging.error('Error cargando conversaciones:', error);
      if (isSameAccount()) set({ error: 'Error al cargar conversaciones', isLoading: false });
    }
  }

  return {
    init() {
      if (get().isInitialized) return Promise.resolve();
      if (initialisation) {
        logger.messaging.log('📦 [MessagesStore] Init ya en progreso...');
        return initialisation;
      }
      const run: Promise<void> = start(() => initialisation === run);
      initialisation = run;
      return run;
    },

    olvidarLaInicializacion() {
      initialisation = undefined;
      set({ isInitialized: false });
    },

    loadConversations() {
      const accountId = currentAccountId();
      if (load && sameAccount(load.accountId, accountId)) {
        if (!load.hasBegun) return load.end;
        load.next ??= load.end.then(() => get().loadConversations());
        return load.next;
      }
      set({ isLoading: true, error: null });
      const own: Load = { accountId, hasBegun: false, end: Promise.resolve() };
      load = own;
      own.end = read(() => {
        own.hasBegun = true;
      }).finally(() => {
        if (load === own) load = undefined;
      });
      return own.end;
    },

    async refreshConversation(id) {
      const listed = get().conversations.find((conversation) => conversation.id === id);
      // What a load under way has read may be older.
      if (load || !listed) return get().loadConversations();
      const isSameAccount = watchAccount();
      try {
        const news = await getListNews(listed);
        if (!isSameAccount()) return;
        set(({ conversations }) => ({
          conversations: changeConversation(conversations, id, news).sort(newestFirst),
        }));
      } catch (error) {
        logger.messaging.error('Error actualizando conversación:', error);
      }
    },

    async refreshConversationOf(messageId) {
      const message =
        get().messages.find(({ id }) => id === messageId) ??
        (await messagesService.getMessage(messageId));
      if (message?.conversation_id) await get().refreshConversation(message.conversation_id);
    },

    async searchConversations(text) {
      try {
        return await messagesService.searchConversations(text);
      } catch (error) {
        logger.messaging.error('Error buscando conversaciones:', error);
        return [];
      }
    },

    async clearConversation(id) {
      try {
        await messagesService.clearConversation(id);
        const emptied = { last_message: null, last_message_time: null, unread_count: 0 };
        set(({ conversations, currentConversation, messages }) => ({
          conversations: changeConversation(conversations, id, emptied),
          messages: currentConversation?.id === id ? [] : messages,
        }));
        return true;
      } catch (error) {
        logger.messaging.error('Error vaciando conversación:', error);
        set({ error: 'Error al vaciar conversación' });
        return false;
      }
    },

    async deleteConversation(id) {
      try {
        await messagesService.deleteConversation(id);
        set(({ conversations, currentConversation }) => ({
          conversations: conversations.filter((conversation) => conversation.id !== id),
          ...(currentConversation?.id === id && { currentConversation: null, messages: [] }),
        }));
        return true;
      } catch (error) {
        logger.messaging.error('Error eliminando conversación:', error);
        set({ error: 'Error al eliminar conversación' });
        return false;
      }
    },
  };
}

/** One entry for each id, where later lists know better; newest first. */
export function mergeConversationLists(...lists: ConversationSummary[][]): ConversationSummary[] {
  const byId = new Map(lists.flat().map((conversation) => [conversation.id, conversation]));
  return [...byId.values()].sort(newestFirst);
}

function newestFirst(one: ConversationSummary, other: ConversationSummary): number {
  return (other.last_message_time ?? 0) - (one.last_message_time ?? 0);
}

export function changeConversation(
  conversations: ConversationSummary[],
  id: string,
  changes: Partial<ConversationSummary>,
): ConversationSummary[] {
  return conversations.map((conversation) =>
    conversation.id === id ? { ...conversation, ...changes } : conversation,
  );
}
