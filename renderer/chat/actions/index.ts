export { canDeleteForEveryone, hasFileMessages, hasTextMessages } from './selectedMessages';
export type { ChatTarget } from './sendPickedFile';
export { useAttachments } from './useAttachments';
export { useMessageActions } from './useMessageActions';
export { useVoiceNotes } from './useVoiceNotes';
