export { ConversationCalls, type ConversationCallsProps } from './ConversationCalls';
export { forgetChat } from './forgetChat';
export { ChatScreen } from './screen';
