import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { TokenCheck } from '../account';
import { type Answer, refuse } from './answers';
import { BodyTooLarge, bearerToken, createCall } from './call';
import type { Router } from './router';
import { readAcceptedLanguages, textIn } from './texts';

interface Needs {
  /** PEM text of the certificate and its key. */
  certificate: string;
  router: Router;
  checkToken(token: string): TokenCheck;
}

export function createHttpServer({ certificate, router, checkToken }: Needs): Server {
  const server = createServer({ key: certificate, cert: certificate });
  server.on('request', async (request, response) => {
    allowPages(request, response);
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end();
      return;
    }
    let answer: Answer;
    try {
      answer = await answerCall(request);
    } catch (failure) {
      if (failure instanceof BodyTooLarge) answer = refuse(413, 'FILE_TOO_LARGE');
      else {
        console.error(`[service] ${request.method} ${request.url?.split('?')[0]} failed:`, failure);
        answer = refuse(500, 'SERVER_ERROR');
      }
    }
    send(response, answer, request.method === 'HEAD');
  });
  // Whoever asks for a web socket gets the bare line, and one that breaks unheard ends the process.
  server.on('upgrade', (_request, line) => line.on('error', () => {}));
  return server;

  async function answerCall(request: IncomingMessage): Promise<Answer> {
    const url = new URL(request.url ?? '/', 'https://service');
    const method = request.method === 'HEAD' ? 'GET' : (request.method ?? 'GET');
    const found = router.find(method, url.pathname);
    if (!found) return refuse(404, 'NOT_FOUND');
    const { route } = found;
    const call = createCall(request, url, decode(found.params));
    const accepted = readAcceptedLanguages(request.headers['accept-language']);
    if (route.open) return inWords(await route.handle(call), accepted);
    const check = checkToken(bearerToken(request.headers));
    if (!check.ok) return refuse(401, check.reason);
    const { user, session } = check;
    const answer = await route.handle({ ...call, user, session });
    return inWords(answer, [user.preferred_language ?? '', ...accepted]);
  }
}

function inWords(answer: Answer, languages: string[]): Answer {
  const { text, body } = answer;
  return text
    ? { ...answer, body: { ...(body as object), message: textIn(languages, text) } }
    : answer;
}

/** The pages live on an origin of their own, so the browser asks for leave before every call. */
function allowPages(request: IncomingMessage, response: ServerResponse): void {
  const { origin } = request.headers;
  // Also without one: what an image element has cached must not answer a script, which has one.
  response.setHeader('Vary', 'Origin');
  if (!origin) return;
  response.setHeader('Access-Control-Allow-Origin', origin);
  response.setHeader('Access-Control-Allow-Credentials', 'true');
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST, PUT, PATCH, DELETE');
  const wantedHeaders = request.headers['access-control-request-headers'];
  if (wantedHeaders) response.setHeader('Access-Control-Allow-Headers', wantedHeaders);
  response.setHeader('Access-Control-Expose-Headers', 'Retry-After, Content-Length, Date');
  response.setHeader('Access-Control-Max-Age', '600');
}

function decode(params: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(params).map(([name, value]) => {
      try {
        return [name, decodeURIComponent(value)];
      } catch {
        return [name, value];
      }
    }),
  );
}

function send(response: ServerResponse, answer: Answer, headOnly: boolean): void {
  const content = answer.bytes ?? Buffer.from(JSON.stringify(answer.body ?? {}));
  response.writeHead(answer.status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': content.length,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    ...answer.headers,
  });
  response.end(headOnly ? undefined : content);
}
