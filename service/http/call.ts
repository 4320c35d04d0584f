import type { IncomingMessage } from 'node:http';

/** One REST call, as its handler sees it. */
export interface Call {
  /** The named pieces of the path, decoded. */
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  address: string;
  /** The body's fields; a body that is no JSON object, or none at all, has none. */
  readJson(): Promise<Record<string, unknown>>;
  /** A body that is no form has no fields either. */
  readForm(): Promise<FormData>;
  readBytes(): Promise<Buffer>;
}

/** Chat videos reach 50 MiB, and the form around them adds a little. */
const MAX_BODY_BYTES = 64 * 1024 * 1024;

export class BodyTooLarge extends Error {}

export function createCall(request: IncomingMessage, url: URL, params: Call['params']): Call {
  return {
    params,
    query: url.searchParams,
    headers: request.headers,
    address: request.socket.remoteAddress ?? '',

    async readJson() {
      const text = (await readBody(request)).toString('utf8');
      try {
        const value: unknown = JSON.parse(text);
        return isRecord(value) ? value : {};
      } catch {
        return {};
      }
    },

    async readForm() {
      const content = await readBody(request);
      const type = request.headers['content-type'] ?? '';
      const form = new Response(new Uint8Array(content), {
        headers: { 'Content-Type': type },
      }).formData();
      return form.catch(() => new FormData());
    },

    readBytes: () => readBody(request),
  };
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The token with which a request says who asks; empty without one. */
export function bearerToken({ authorization = '' }: IncomingMessage['headers']): string {
  return authorization.replace(/^Bearer /i, '');
}

/** The text without the blanks around it, or an empty text for any other value. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    // Read on to the end: a refusal in the middle would reach the sender as a broken connection.
    if (size <= MAX_BODY_BYTES) chunks.push(chunk);
  }
  if (size > MAX_BODY_BYTES) throw new BodyTooLarge();
  return Buffer.concat(chunks);
}
