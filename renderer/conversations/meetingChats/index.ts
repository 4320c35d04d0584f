export {
  addOrganizerMeetingConversation,
  applyLatestMeetingMessages,
  applyMeetingChatMessage,
  clearMeetingConversation,
  isMeetingConversationsKey,
  isMeetingConversationVisible,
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
export {
  MessageNotification,
  type MessageNotificationRequest,
  messageNotification,
} from './messageNotification';
