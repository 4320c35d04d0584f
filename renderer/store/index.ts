export { watchAccount } from './accountDatabase';
export { directConversationId, isGroupConversationId } from './conversationIds';
export { conversationPreviewText } from './conversationUpkeep';
export { GroupsDB } from './groupsDB';
export { MeetingsDatabase } from './meetingsDatabase';
export { MeetingsService } from './meetingsService';
export { MessagesDatabase, type NewestMessage, type StoredConversation } from './messagesDatabase';
export { type FetchedPerson, fetchMissingPeople } from './neededPeople';
export { openAccountDatabase } from './openAccountDatabase';
