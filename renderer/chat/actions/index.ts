export { canDeleteForEveryone, hasFileMessages, hasTextMessages } from './selectedMessages';
export type { ChatTarget } from './sendingFiles';
export { sendVoiceNote } from './sendVoiceNote';
export { useAttachments } from './useAttachments';
export { useMessageActions } from './useMessageActions';
