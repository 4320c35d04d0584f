export { ChatView } from './ChatView';
export { findDuplicateIds } from './duplicateIds';
export { moveAmongMessages } from './MessageList';
export { typingText } from './typingText';
