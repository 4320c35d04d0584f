export type { ConversationSummary } from './conversationSummary';
export {
  FILE_SIZE_LIMITS,
  type FileProgress,
  fetchServerFile,
  fileReference,
  fileService,
  isFileHere,
  isGoneFromServer,
  type LocalFile,
  maxFilesPerPick,
  openLocalFile,
  type PickedFile,
  pathForSaving,
  type ServerFile,
  type UploadResult,
  uploadErrorText,
  validateFileSize,
} from './files';
export { forgetConversations, forgetMeetingChats } from './forgetConversations';
export {
  getAutoTranslateTarget,
  isFailedTranslation,
  languageDetection,
  pickTranslation,
  retryWhileEngineBusy,
  senderPreferredLanguage,
  setPreferredLanguageGetter,
  translationService,
} from './languages';
export {
  clearMeetingConversation,
  isMeetingConversationsKey,
  type MeetingConversationEntry,
  markMeetingConversationRead,
  readMeetingConversations,
  setMeetingConversationStatus,
  takeMeetingConversations,
} from './meetingChats';
export {
  createQueue,
  currentUserHelper,
  fetchPreviewPicture,
  formatMessageTime,
  linkPreviewService,
  messagesService,
  parseStoredLinkPreview,
  type SentLinkPreview,
  sanitizeLinkPreview,
  toWirePreview,
} from './messages';
export {
  clearFirstLoadFailed,
  type FileToSend,
  type MessagesState,
  markFirstLoadFailed,
  type TextToSend,
  useMessagesStore,
  useShownMessages,
  withUploads,
} from './messagesStore';
export { showPart, synchroniseSoon } from './neededFromAbove';
export { syncKeyNames, syncService } from './sync';
export {
  isAnythingPlaying,
  type RecordedNote,
  useSinglePlayer,
  VoiceMessageBubble,
  type VoiceMessageBubbleProps,
  VoiceMessageService,
  VoicePlayerBar,
  VoiceRecorder,
  type VoiceRecorderProps,
  voiceNoteToMp3,
} from './voiceNotes';
