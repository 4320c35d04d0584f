export { serveCallsSocket } from './callsSocket';
export { createPresenceBook, type PresenceBook } from './presence';
export { createSockets, type Events, type ServiceSocket, type Sockets } from './sockets';
