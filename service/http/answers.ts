/** What a call is answered with: a JSON value, or bytes with their type. */
export interface Answer {
  status: number;
  body?: unknown;
  bytes?: Uint8Array;
  headers?: Record<string, string>;
}

export function ok(body: unknown = {}): Answer {
  return { status: 200, body };
}

/** Tavio reads a refusal's reason from `error`, and shows `message` when there is one. */
export function refuse(status: number, error: string, more: Record<string, unknown> = {}): Answer {
  return { status, body: { error, ...more } };
}

export function bytes(content: Uint8Array, type: string, headers?: Record<string, string>): Answer {
  return { status: 200, bytes: content, headers: { 'Content-Type': type, ...headers } };
}
