export { addListeners } from './addListeners';
export type { CallClientEvents, CallEvents, Presence } from './callEvents';
export { type CallSocketService, callSocketService } from './callSocketService';
export type {
  MeetingReadReceipt,
  MessageReadReceipt,
  MessageRecord,
  MessagingClientEvents,
  MessagingEvents,
} from './messagingEvents';
export { type MessagingSocket, messagingSocketService } from './messagingSocket';
