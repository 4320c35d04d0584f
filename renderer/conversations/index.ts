export {
  FILE_SIZE_LIMITS,
  type FileProgress,
  fileService,
  maxFilesPerPick,
  type PickedFile,
  type UploadResult,
  uploadErrorText,
  validateFileSize,
} from './files';
export {
  getAutoTranslateTarget,
  isFailedTranslation,
  languageDetection,
  pickTranslation,
  retryWhileEngineBusy,
  setPreferredLanguageGetter,
  translationService,
} from './languages';
export {
  addOrganizerMeetingConversation,
  clearMeetingConversation,
  isMeetingConversationsKey,
  type MeetingConversationEntry,
  markMeetingConversationRead,
  readMeetingConversations,
  setMeetingConversationStatus,
} from './meetingChats';
export {
  currentUserHelper,
  directConversationId,
  formatMessageTime,
  linkPreviewService,
  messagesService,
  parseStoredLinkPreview,
  sanitizeLinkPreview,
} from './messages';
export {
  type ConversationSummary,
  clearFirstLoadFailed,
  type FileToSend,
  type MessagesState,
  markFirstLoadFailed,
  type TextToSend,
  useMessagesStore,
} from './messagesStore';

export const syncService = {
  async init(_ownerId: string | null) {},
  needsFullSync: () => true,
  sync: async (_resources: string[], _options: { messagesLimit: number }) => true,
  olvidarLaSesion() {},
};

/** Where an account keeps how far it has synchronised. */
export function syncKeyNames(ownerId: string | null) {
  const end = ownerId ? `_${ownerId}` : '';
  return { testigo: `kolo_sync_token${end}`, cuando: `kolo_last_sync_time${end}` };
}
