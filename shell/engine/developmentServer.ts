import { request as ask, type IncomingMessage, type ServerResponse } from 'node:http';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';

/**
 * Hands a page's request on to the server that builds pages as they are asked for. So a page under
 * development has the same origin, and with it the same storage and permissions, as a built one.
 */
export function forwardRequest(
  server: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const forwarded = ask(
      `${server}${request.url}`,
      { method: request.method, headers: headersFor(server, request) },
      (answer) => {
        response.writeHead(answer.statusCode ?? 502, answer.headers);
        answer.pipe(response).once('close', resolve);
      },
    );
    forwarded.once('error', reject);
    forwarded.end();
  });
}

/** The connection over which the development server tells the page what has changed. */
export function forwardSocket(
  server: string,
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
): void {
  const { hostname, port } = new URL(server);
  const forwarded = connect(Number(port), hostname, () => {
    const lines = Object.entries(headersFor(server, request)).map(
      ([name, value]) => `${name}: ${value}`,
    );
    forwarded.write([`GET ${request.url} HTTP/1.1`, ...lines, '', ''].join('\r\n'));
    forwarded.write(head);
    forwarded.pipe(socket).pipe(forwarded);
  });
  forwarded.once('error', () => socket.destroy());
  socket.once('close', () => forwarded.destroy());
}

function headersFor(server: string, request: IncomingMessage): IncomingMessage['headers'] {
  return { ...request.headers, host: new URL(server).host };
}
