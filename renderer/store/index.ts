export { holdAccount, watchAccount } from './accountDatabase';
export { closeAccountDatabase } from './closeAccountDatabase';
export { directConversationId, isGroupConversationId } from './conversationIds';
export { conversationPreviewText, dropConversation, unknownName } from './conversationUpkeep';
export { GroupsDB } from './groupsDB';
export { keepChoice, readChoice } from './keptChoices';
export {
  keepMeetingChatWords,
  type MeetingChatWords,
  readMeetingChatWords,
  storeMeetingChatWords,
} from './meetingChatWords';
export { MeetingsDatabase } from './meetingsDatabase';
export { MeetingsService } from './meetingsService';
export { MessagesDatabase, type NewestMessage, type StoredConversation } from './messagesDatabase';
export { type FetchedPerson, fetchMissingPeople } from './neededPeople';
export { DatabaseShut, openAccountDatabase, openDatabaseNumber } from './openAccountDatabase';
export { ownFirst } from './ownFirst';
export { keepFile, takeKnownFile } from './sameFile';
export {
  findSyncedMessages,
  keepNewestUnread,
  type SyncedMessage,
  setOwnReceipts,
} from './syncedMessages';
