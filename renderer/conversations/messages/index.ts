export { directConversationId } from './conversationIds';
export type { IncomingChatMessage } from './incomingMessage';
