import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { RuntimeSettings } from '../../bridge';
import { CAPTURE_PATH } from '../capture/protocol';
import { forwardRequest, forwardSocket } from './developmentServer';
import { answerDocument, answerFile, answerText, refuse } from './pageFiles';
import { BRIDGE_PATH, MAX_PACKET_BYTES, PAGE_ORIGIN, PAGE_SCRIPT_PATH } from './pagePackets';

/** Name of the query's number that tells which window asks for its page. */
export const WINDOW_QUERY_NAME = 'window';

export interface PageServerNeeds {
  /** Folder of the built pages. Nothing outside of it is ever served. */
  pages: string;
  /** Origin of a server that builds the pages as they are asked for, in place of the folder. */
  developmentServer?: string;
  settings: RuntimeSettings;
  pageScript: string;
  /**
   * A window asks for its page. The answer waits for this, since the page must not run before the
   * window's script is in place.
   */
  beforeDocument(windowId: number): Promise<{ title?: string }>;
  documentFailed(windowId: number, reason: Error): void;
  /** Takes the connection of the window whose secret this is, or answers false. */
  isSecret(secret: string): boolean;
  connectPage(secret: string, socket: WebSocket): void;
  connectCapture(streamId: string, socket: WebSocket): void;
}

export interface PageServer {
  readonly port: number;
  close(): void;
}

/** Serves the application's pages, and only to them, on the loopback interface. */
export async function startPageServer(needs: PageServerNeeds): Promise<PageServer> {
  const server = createServer((request, response) => {
    answer(needs, request, response).catch(() => response.destroy());
  });
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_PACKET_BYTES,
    perMessageDeflate: false,
    // The page offers its secret there; a connection whose offer isn't taken up fails in the engine.
    handleProtocols: (offers) => offers.values().next().value ?? false,
  });
  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy());
    upgrade(needs, sockets, request, socket, head);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      for (const client of sockets.clients) client.terminate();
      server.close();
      server.closeAllConnections();
    },
  };
}

async function answer(
  needs: PageServerNeeds,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (!isFromOwnPage(request.headers)) return refuse(response, 403);
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
  const address = parseAddress(request.url);
  if (!address) return refuse(response, 400);
  const { pathname, searchParams } = address;

  if (pathname === PAGE_SCRIPT_PATH)
    return answerText(response, 'text/javascript', needs.pageScript);
  if (pathname !== '/' && pathname !== '/index.html') {
    return needs.developmentServer
      ? forwardRequest(needs.developmentServer, request, response)
      : answerFile(needs.pages, request, response, pathname);
  }
  const windowId = Number(searchParams.get(WINDOW_QUERY_NAME));
  const { title } = await needs.beforeDocument(windowId);
  try {
    await answerDocument(response, { ...needs, path: request.url ?? '/', title });
  } catch (error) {
    needs.documentFailed(windowId, error as Error);
    refuse(response, 404);
  }
}

function upgrade(
  needs: PageServerNeeds,
  sockets: WebSocketServer,
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
): void {
  // Any page of any browser on this computer can reach the port; only a browser tells the origin.
  const isOwn = isFromOwnPage(request.headers) && request.headers.origin !== undefined;
  const use = isOwn ? findUse(needs, request) : null;
  if (use) sockets.handleUpgrade(request, socket, head, use);
  else if (isOwn && needs.developmentServer) {
    forwardSocket(needs.developmentServer, request, socket, head);
  } else {
    socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
  }
}

/** What a page's socket is for. Null when it is for nothing here, or lacks its secret. */
function findUse(
  needs: PageServerNeeds,
  request: IncomingMessage,
): ((opened: WebSocket) => void) | null {
  const path = parseAddress(request.url)?.pathname ?? '';
  if (path.startsWith(CAPTURE_PATH)) {
    return (opened) => needs.connectCapture(path.slice(CAPTURE_PATH.length), opened);
  }
  const secret = request.headers['sec-websocket-protocol'] ?? '';
  if (path !== BRIDGE_PATH || !needs.isSecret(secret)) return null;
  return (opened) => needs.connectPage(secret, opened);
}

/**
 * The name must be the one that only Tavio's own engine resolves to this port, so that a foreign page
 * can't reach it by a name of its own.
 */
function isFromOwnPage({ host, origin }: IncomingHttpHeaders): boolean {
  return host === new URL(PAGE_ORIGIN).host && (origin === undefined || origin === PAGE_ORIGIN);
}

function parseAddress(target: string | undefined): URL | null {
  try {
    return new URL(`${PAGE_ORIGIN}${target}`);
  } catch {
    return null;
  }
}
