import type { LinkPreview, MessageRow, MessageType } from '../../../bridge';
import type { ConversationSummary } from '../conversationSummary';
import type { NewFile, Target } from '../messages';
import type { RunningUpload } from './runningUploads';

/** What the screens read. */
export interface MessagesData {
  /** Newest first. */
  conversations: ConversationSummary[];
  /** All were read once, so that it is enough to read what has changed. */
  isListComplete: boolean;
  /** The conversation whose screen is open. */
  currentConversation: ConversationSummary | null;
  /** What is loaded of the open conversation, oldest first. */
  messages: MessageRow[];
  /** The files that are on their way out, of all conversations. */
  uploads: RunningUpload[];
  isLoading: boolean;
  isLoadingMore: boolean;
  /** For the screens only a sign that something failed; they have texts of their own. */
  error: string | null;
  /** The list is empty because nothing could be fetched. */
  laPrimeraCargaFallo: boolean;
  /** There are older messages than the loaded ones. */
  hasMoreMessages: boolean;
  isInitialized: boolean;
}

/** None of them rejects: what fails is logged, and answered with null, false or an empty list. */
export interface MessagesActions {
  init(): Promise<void>;
  olvidarLaInicializacion(): void;
  /** Back to an empty store. */
  reset(): void;
  clearError(): void;
  /** Answers how to let go of the listeners, which stay as long as anybody holds them. */
  setupSocketListeners(): () => void;

  /** With ids, only those chats with one person are read anew, beside all groups and meetings. */
  loadConversations(ids?: readonly string[]): Promise<void>;
  /** The chats with one person stay in the list as they are. */
  reloadGroupsAndMeetings(): Promise<void>;
  /** Brings one entry of the list up to date, with what the database has of its messages. */
  refreshConversation(id: string): Promise<void>;
  /** The same for the conversation that this message belongs to. */
  refreshConversationOf(messageId: string): Promise<void>;
  searchConversations(text: string): Promise<ConversationSummary[]>;
  /** Hides all its messages; the conversation stays in the list. */
  clearConversation(id: string): Promise<boolean>;
  deleteConversation(id: string): Promise<boolean>;

  setCurrentConversation(conversation: ConversationSummary | null): void;
  /** The newest page. Without `reset` the messages that are shown stay until it is there. */
  loadMessages(conversationId: string, reset?: boolean): Promise<void>;
  /** The next older page. */
  loadMoreMessages(conversationId: string): Promise<void>;
  /** Lets go of what is older than this message; it comes back as older pages do. */
  keepMessagesFrom(id: string): void;
  markConversationAsRead(id: string): Promise<void>;

  sendMessage(receiverId: string, ...message: TextToSend): Promise<MessageRow | null>;
  sendGroupMessage(groupId: string, ...message: TextToSend): Promise<MessageRow | null>;
  /** One after the other, also when the line is gone for a while. Those that don't go are marked. */
  sendFiles(target: Target, files: FileToSend[]): Promise<void>;
  /** At once; null when it didn't go. */
  sendFileMessage(target: Target, file: FileToSend): Promise<MessageRow | null>;

  editMessage(id: string, text: string): Promise<boolean>;
  /** For as long as the message says what was translated. */
  storeTranslation(
    message: Pick<MessageRow, 'id' | 'text'>,
    translation: { text: string; language: string },
  ): Promise<void>;
  /** Texts that others wrote while this device was away, where the person wishes it. */
  translateNews(ids: readonly string[]): Promise<void>;
  /** The same for what others took back: the desktop's notices may still show it. */
  withdrawFromNotices(ids: readonly string[]): Promise<void>;
  /** Changes only what this device keeps of the message. */
  updateMessage(id: string, changes: Partial<MessageRow>): Promise<void>;
  deleteMessageForMe(id: string): Promise<boolean>;
  deleteMessageForEveryone(id: string): Promise<{ success: boolean; error?: string }>;
  /** Gives up on messages that the service has not confirmed in five minutes. */
  marcarColgadosComoFallidos(): Promise<void>;
}

export type MessagesState = MessagesData & MessagesActions;

export type TextToSend = [
  text: string,
  repliedToId?: string | null,
  linkPreview?: LinkPreview | null,
  type?: MessageType,
  metadata?: Record<string, unknown>,
];

export interface FileToSend extends NewFile {
  /**
   * Reads it when its turn comes, and tells how far that is, in percent, when it takes long. Null when it can't
   * go, which the person has been told.
   */
  open(onPrepared: (percent: number) => void): Promise<File | null>;
  /** Whoever sends it keeps it, and asks the person what becomes of it when it doesn't go. */
  isKept?: boolean;
}

export const EMPTY: MessagesData = {
  conversations: [],
  isListComplete: false,
  currentConversation: null,
  messages: [],
  uploads: [],
  isLoading: false,
  isLoadingMore: false,
  error: null,
  laPrimeraCargaFallo: false,
  hasMoreMessages: true,
  isInitialized: false,
};

/** What a part of the store is made from. */
export type GetState = () => MessagesState;
export type SetState = (
  change: Partial<MessagesState> | ((state: MessagesState) => Partial<MessagesState>),
) => void;
