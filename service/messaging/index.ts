export { addFileCalls, fileAddress, sendFile } from './files';
export { addMapCalls } from './maps';
export { addMessageCalls, type Conversations, createConversations } from './messages';
export { findPhrase } from './phrases';
export { addSyncCalls } from './sync';
export { addTranslationCalls, translate } from './translation';
export { addVoiceNoteCalls } from './voiceNotes';
