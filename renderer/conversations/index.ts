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
export { syncKeyNames, syncService } from './sync';
export {
  VoiceMessageBubble,
  type VoiceMessageBubbleProps,
  VoiceMessageService,
  VoiceRecorder,
  type VoiceRecorderProps,
  voiceNoteToMp3,
} from './voiceNotes';
