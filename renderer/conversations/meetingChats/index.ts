export {
  addOrganizerMeetingConversation,
  applyLatestMeetingMessages,
  applyMeetingChatMessage,
  clearMeetingConversation,
  forgetMeetingConversations,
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
