export { serveCallsSocket } from './callsSocket';
export { serveMessagingSocket } from './messagingSocket';
export { createPresenceBook, type PresenceBook } from './presence';
export { createSockets, type Events, type ServiceSocket, type Sockets } from './sockets';
