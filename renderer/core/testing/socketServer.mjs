import { setImmediate } from 'node:timers/promises';
import { Server } from 'socket.io';

/** Plain JavaScript, since it runs in Node.js, whose types the pages must not see. */
export function startSocketServer() {
  let io;
  let port = 0;
  const namespaces = () => [io.of('/'), io.of('/messaging')];

  const server = {
    tries: [],
    received: [],
    waiting: 0,
    refuse: () => null,

    start() {
      io = new Server(port, {
        cors: { origin: true, credentials: true },
        connectionStateRecovery: { skipMiddlewares: false },
      });
      port = io.httpServer.address().port;
      for (const namespace of namespaces()) {
        namespace.use(({ handshake }, next) => {
          const { token } = handshake.auth;
          const presented = { token, authorization: handshake.headers.authorization };
          server.tries.push(presented);
          const refusal = server.refuse(presented);
          if (refusal !== 'silence') next(refusal ?? undefined);
        });
        namespace.on('connection', (socket) => {
          socket.onAny((event, payload) => server.received.push([event, payload]));
        });
      }
    },
    stop: () => io.close(),

    async forget() {
      while (namespaces().some(({ sockets }) => sockets.size > 0)) await setImmediate();
      server.refuse = () => null;
      server.tries.length = 0;
      server.received.length = 0;
    },

    emit(event, payload) {
      for (const namespace of namespaces()) namespace.emit(event, payload);
    },
    breakConnections() {
      for (const namespace of namespaces()) {
        for (const socket of namespace.sockets.values()) socket.conn.close();
      }
    },
    loseTheNext() {
      io.engine.once('connection', () => {
        io.httpServer.removeAllListeners('request').removeAllListeners('upgrade');
        io.httpServer.on('upgrade', (_request, socket) => {
          server.waiting += 1;
          socket.resume().once('end', () => {
            server.waiting -= 1;
          });
        });
      });
    },
    endConnections() {
      for (const namespace of namespaces()) namespace.disconnectSockets(true);
    },
  };
  server.start();
  return Object.assign(server, { origin: `http://127.0.0.1:${port}` });
}
