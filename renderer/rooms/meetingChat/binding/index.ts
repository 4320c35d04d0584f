export { chatPermissionsOfRoom } from './chatPermissions';
export { type MeetingChat, useMeetingChat } from './useMeetingChat';
export {
  type MeetingChatAdapter,
  useMeetingChatAdapter,
  useOpenMeetingChat,
} from './useMeetingChatAdapter';
