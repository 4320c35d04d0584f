import type { TextName } from './texts';

/** What a call is answered with: a JSON value, or bytes with their type. */
export interface Answer {
  status: number;
  /** What the person reads of a refusal, in their language. */
  text?: TextName;
  body?: unknown;
  bytes?: Uint8Array;
  headers?: Record<string, string>;
}

export function ok(body: unknown = {}): Answer {
  return { status: 200, body };
}

/** Tavio reads a refusal's reason from `error`. */
export function refuse(status: number, error: string, more: Record<string, unknown> = {}): Answer {
  return { status, body: { error, ...more } };
}

/** A refusal that Tavio shows as the service words it. */
export function refuseInWords(status: number, error: string, text: TextName): Answer {
  return { status, text, body: { error } };
}

export function bytes(content: Uint8Array, type: string, headers?: Record<string, string>): Answer {
  return { status: 200, bytes: content, headers: { 'Content-Type': type, ...headers } };
}
