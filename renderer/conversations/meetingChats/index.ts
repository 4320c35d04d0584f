export {
  addOrganizerMeetingConversation,
  applyLatestMeetingMessages,
  applyMeetingChatMessage,
  clearMeetingConversation,
  isMeetingConversationsKey,
  type MeetingConversationEntry,
  type MeetingMessage,
  markMeetingConversationRead,
  meetingChatListRows,
  mergeMeetingConversations,
  readMeetingConversations,
  removeMeetingConversations,
  replaceMeetingConversations,
  setMeetingConversationStatus,
} from './meetingConversationList';
export { MessageNotification, messageNotification } from './messageNotification';
