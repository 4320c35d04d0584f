import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { watchAccount } from '../../store';
import { createQueue, messagesService } from '../messages';
import { changeConversation } from './conversationList';
import { showTranslation } from './handlers/openMessages';
import { addMessagesToState, changeMessages } from './messageList';
import type { GetState, MessagesActions, SetState } from './messagesState';

const PAGE_SIZE = 50;
/** So many may have come during a break without what was shown before it going out of sight. */
const MOST_MISSED = 500;

/** What has just come finds the translator free beside these. */
const takeTurn = createQueue(4);

type OpenConversationActions = Pick<
  MessagesActions,
  | 'setCurrentConversation'
  | 'loadMessages'
  | 'loadMoreMessages'
  | 'keepMessagesFrom'
  | 'markConversationAsRead'
>;

/** The conversation on the screen, and as much of it as has been scrolled to. */
export function createOpenConversation(set: SetState, get: GetState): OpenConversationActions {
  const openId = () => get().currentConversation?.id;
  /** When they came, the translator may not have answered, or their language was not known. */
  const translateMissed = (messages: MessageRow[]) => {
    // The person sees the newest.
    for (const message of messages.toReversed()) {
      void takeTurn(async () => {
        if (openId() === message.conversation_id) await showTranslation(set, message);
      });
    }
  };

  return {
    setCurrentConversation: (currentConversation) => set({ currentConversation }),

    async loadMessages(conversationId, reset = true) {
      if (reset) set({ isLoading: true, messages: [], hasMoreMessages: true });
      const isSameAccount = watchAccount();
      const { messages: shown } = get();
      const shownBefore = new Set(shown.map(({ id }) => id));
      const wasOpen = openId() === conversationId;
      /** Somebody may have left the conversation, or gone on to another. */
      const isWanted = () => openId() === conversationId || (!openId() && !wasOpen);
      try {
        const [{ page, hasMoreMessages }, conversation] = await Promise.all([
          readNewest(conversationId, shown),
          messagesService.getConversation(conversationId),
        ]);
        if (!isSameAccount()) return;
        if (!isWanted()) {
          if (!openId()) set({ isLoading: false });
          return;
        }
        set(({ messages, currentConversation }) => {
          // What was sent or came during the wait may be too young for the page.
          const arrived = messages.filter(
            ({ id, conversation_id }) => conversation_id === conversationId && !shownBefore.has(id),
          );
          return {
            ...addMessagesToState({ messages: page, hasMoreMessages }, arrived),
            currentConversation: conversation ?? currentConversation,
            isLoading: false,
          };
        });
        translateMissed(page);
      } catch (error) {
        logger.messaging.error('Error cargando mensajes:', error);
        if (isSameAccount()) set({ error: 'Error al cargar mensajes', isLoading: false });
      }
    },

    async loadMoreMessages(conversationId) {
      const { isLoadingMore, hasMoreMessages, messages: shown } = get();
      if (isLoadingMore || !hasMoreMessages) return;
      set({ isLoadingMore: true });
      const isSameAccount = watchAccount();
      /** The page goes on where the shown messages began; they may have been loaded anew. */
      const isWanted = () =>
        isSameAccount() &&
        openId() === conversationId &&
        get().messages.some(({ id }) => id === shown[0]?.id);
      try {
        const older = await readPage(conversationId, PAGE_SIZE, shown.length);
        if (!isWanted()) return;
        set(({ messages }) => {
          const known = new Set(messages.map(({ id }) => id));
          const added = older.page.filter(({ id }) => !known.has(id));
          return { messages: [...added, ...messages], hasMoreMessages: older.hasMoreMessages };
        });
        translateMissed(older.page);
      } catch (error) {
        logger.messaging.error('Error cargando más mensajes:', error);
      } finally {
        set({ isLoadingMore: false });
      }
    },

    keepMessagesFrom: (id) =>
      set(({ messages, uploads }) => {
        const index = messages.findIndex((message) => message.id === id);
        // Files on their way are shown further down than where their messages stand until then.
        const sending = new Set(uploads.map(({ messageId }) => messageId));
        const isInUse = messages.slice(0, index).some((message) => sending.has(message.id));
        if (index <= 0 || isInUse) return {};
        return { messages: messages.slice(index), hasMoreMessages: true };
      }),

    async markConversationAsRead(conversationId) {
      try {
        await messagesService.markConversationAsRead(conversationId);
        const isNews = ({ conversation_id, is_local, read }: MessageRow) =>
          conversation_id === conversationId && is_local === 0 && read !== 1;
        const marks = { read: 1, delivered: 1 } as const;
        set(({ messages, conversations }) => ({
          messages: changeMessages(
            messages,
            new Map(messages.filter(isNews).map(({ id }) => [id, marks])),
          ),
          conversations: changeConversation(conversations, conversationId, { unread_count: 0 }),
        }));
      } catch (error) {
        logger.messaging.error('Error marcando conversación como leída:', error);
      }
    },
  };
}

/** With what is shown already: the person may be reading, answering or correcting some of it. */
async function readNewest(conversationId: string, shown: MessageRow[]) {
  const newest = await readPage(conversationId, Math.max(PAGE_SIZE, shown.length));
  const shownFrom = shown[0]?.sent_at ?? Infinity;
  const isCutShort = ({ page, hasMoreMessages }: typeof newest) =>
    hasMoreMessages && page.every(({ sent_at }) => sent_at > shownFrom);
  if (!isCutShort(newest)) return newest;
  const more = await readPage(conversationId, shown.length + MOST_MISSED);
  if (isCutShort(more)) return newest;
  const page = more.page.filter(({ sent_at }) => sent_at >= shownFrom);
  return { page, hasMoreMessages: more.hasMoreMessages || page.length < more.page.length };
}

/** Asks for one message more than it answers: to count a long conversation would take longer. */
async function readPage(conversationId: string, size: number, offset = 0) {
  const found = await messagesService.getMessages(conversationId, size + 1, offset);
  return { page: found.slice(-size), hasMoreMessages: found.length > size };
}
