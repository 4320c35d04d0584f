export { MeetingChatScreen } from './MeetingChatScreen';
