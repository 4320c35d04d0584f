export type { ConversationSummary } from './conversationSummary';
export type { FileToSend, MessagesState, TextToSend } from './messagesState';
export { useMessagesStore } from './messagesStore';
