export { addListeners } from './addListeners';
export type { CallEvents, Presence } from './callEvents';
export { callSocketService } from './callSocketService';
export type { MessagingClientEvents, MessagingEvents } from './messagingEvents';
export { messagingSocketService } from './messagingSocket';
export { closeLines, reopenLines } from './reopenLines';
export { presenceNow } from './socketCallEmitters';
export { callerHandle, nameOfCaller } from './socketEventHandlers';
export { useReconnection } from './useReconnection';
