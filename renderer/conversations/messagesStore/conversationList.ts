import { logger } from '../../core/log';
import { currentAccountId, sameAccount } from '../../core/session';
import { unknownName, watchAccount } from '../../store';
import type { ConversationSummary } from '../conversationSummary';
import { meetingChatListRows } from '../meetingChats';
import { getGroupConversations, getListNews, messagesService } from '../messages';
import type { GetState, MessagesActions, MessagesData, SetState } from './messagesState';

type ListActions = Pick<
  MessagesActions,
  | 'init'
  | 'olvidarLaInicializacion'
  | 'loadConversations'
  | 'reloadGroupsAndMeetings'
  | 'refreshConversation'
  | 'refreshConversationOf'
  | 'searchConversations'
  | 'clearConversation'
  | 'deleteConversation'
>;

/** What is to be read. Groups and meetings always are: they are few. */
interface Wanted {
  /** Of the chats with one person only these; all when absent. */
  ids?: readonly string[];
  end: Promise<void>;
}

interface Load extends Wanted {
  accountId: string | null;
  /** The database has been asked: what is stored from now on is not in the answer. */
  hasBegun: boolean;
  /** For who asks after that. */
  next?: Wanted;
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

  async function read(own: Load): Promise<void> {
    const isSameAccount = watchAccount();
    const myId = currentAccountId() ?? '';
    try {
      await get().init();
      own.hasBegun = true;
      const ids = get().isListComplete ? own.ids : undefined;
      const lists = await Promise.all([
        messagesService.getConversations(async (named) => {
          // This load itself may bring the older names.
          await load?.end;
          if (!isSameAccount()) return;
          // Without them the next load asks for all again.
          set(({ conversations }) =>
            named ? withNames(conversations, named) : { isListComplete: false },
          );
        }, ids),
        getGroupConversations(myId),
        meetingChatListRows(myId),
      ]);
      if (!isSameAccount()) return;
      const conversations = mergeConversationLists(
        ids ? withoutRead(get().conversations, new Set(ids)) : [],
        ...lists,
      );
      logger.messaging.log('📊 [MessagesStore] Total:', conversations.length, 'conversaciones');
      set({
        conversations,
        isListComplete: true,
        isLoading: false,
        ...(conversations.length > 0 && { laPrimeraCargaFallo: false }),
      });
    } catch (error) {
      logger.messaging.error('Error cargando conversaciones:', error);
      if (!isSameAccount()) return;
      set({ error: 'Error al cargar conversaciones', isLoading: false, isListComplete: false });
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
      set({ isInitialized: false, isListComplete: false });
    },

    loadConversations(ids) {
      const accountId = currentAccountId();
      if (load && sameAccount(load.accountId, accountId)) {
        const shared = load.hasBegun ? load.next : load;
        if (shared) {
          shared.ids = shared.ids && ids && [...shared.ids, ...ids];
          return shared.end;
        }
        const next: Wanted = {
          ids,
          end: load.end.then(() => get().loadConversations(next.ids)),
        };
        load.next = next;
        return next.end;
      }
      set({ isLoading: true, error: null });
      const own: Load = { accountId, ids, hasBegun: false, end: Promise.resolve() };
      load = own;
      own.end = read(own).finally(() => {
        if (load === own) load = undefined;
      });
      return own.end;
    },

    reloadGroupsAndMeetings: () => get().loadConversations([]),

    async refreshConversation(id) {
      const listed = get().conversations.find((conversation) => conversation.id === id);
      // What a load under way has read may be older, and only a load asks for a name that is missing.
      if (load || !listed || listed.username === unknownName()) {
        return get().loadConversations([id]);
      }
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

/** The chats with one person that were not read anew. */
function withoutRead(
  conversations: ConversationSummary[],
  ids: ReadonlySet<string>,
): ConversationSummary[] {
  return conversations.filter(({ id, is_group, is_meeting }) => {
    return !is_group && !is_meeting && !ids.has(id);
  });
}

function withNames(
  conversations: ConversationSummary[],
  named: ConversationSummary[],
): Pick<MessagesData, 'conversations'> {
  const byId = new Map(named.map((conversation) => [conversation.id, conversation]));
  return {
    conversations: conversations.map((conversation) => {
      const news = byId.get(conversation.id);
      if (!news) return conversation;
      const { username, display_name, avatar_url, preferred_language } = news;
      return { ...conversation, username, display_name, avatar_url, preferred_language };
    }),
  };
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
