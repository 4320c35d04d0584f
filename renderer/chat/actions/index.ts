export { canDeleteForEveryone, hasFileMessages, hasTextMessages } from './selectedMessages';
export type { ChatTarget } from './sendPickedFile';
export { takeRecordedVoiceNote } from './sendVoiceNote';
export { useAttachments } from './useAttachments';
export { useMessageActions } from './useMessageActions';
export { useVoiceNotes } from './useVoiceNotes';
