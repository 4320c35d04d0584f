export { ConversationCalls, type ConversationCallsProps } from './ConversationCalls';
export { forgetRecentEmojis } from './helpers';
export { ChatScreen } from './screen';
