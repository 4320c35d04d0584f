export {
  type ChatPermissions,
  chatPermissionsOfRoom,
  meetingChatPermissions,
} from './chatPermissions';
export { MEETING_EDIT_WINDOW_MS } from './messageRights';
export { type MeetingChat, useMeetingChat } from './useMeetingChat';
export {
  type MeetingChatAdapter,
  useMeetingChatAdapter,
  useOpenMeetingChat,
} from './useMeetingChatAdapter';
