export { serveCallsSocket } from './callsSocket';
export { isAboutMeeting, serveMessagingSocket } from './messagingSocket';
export { createPresenceBook, type PresenceBook } from './presence';
export { createSockets, type Events, listen, type ServiceSocket } from './sockets';
