export type { CallClientEvents, CallEvents, Presence } from './callEvents';
export type {
  MeetingReadReceipt,
  MessageReadReceipt,
  MessageRecord,
  MessagingClientEvents,
  MessagingEvents,
} from './messagingEvents';
