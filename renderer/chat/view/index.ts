export { ChatView } from './ChatView';
export { forgetDrafts, handOverDrafts, takeOverDrafts } from './drafts';
export { findDuplicateIds } from './duplicateIds';
export { moveAmongMessages } from './MessageList';
export { typingText } from './typingText';
export { forgetVoiceNotes } from './useVoiceNotes';
