import type { EventChannel, MessageChannel, RequestChannel } from './channels';

/** What a page sends over its connection to the main process. */
export type PagePacket =
  | { kind: 'request'; id: number; channel: RequestChannel; args: unknown[] }
  | { kind: 'message'; channel: MessageChannel; value: unknown }
  | { kind: 'shell'; id: number; name: string; value: unknown };

/** What the main process sends back. `shell` packets stay between the shell and its page script. */
export type MainPacket =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; error: string }
  | { kind: 'event'; channel: EventChannel; value: unknown }
  | { kind: 'shell'; name: string; value: unknown };

/**
 * A packet travels as one text frame, followed by one binary frame for each run of bytes in it.
 * So bytes are neither copied nor turned into text on the way.
 */
export interface Frames {
  text: string;
  attachments: Uint8Array[];
}

/** Marks what JSON cannot say. A record of the caller's that has this key is marked itself. */
const MARK = '$';

export function encodePacket(packet: PagePacket | MainPacket): Frames {
  const attachments: Uint8Array[] = [];
  const body = pack(packet, attachments);
  return { text: JSON.stringify([attachments.length, body]), attachments };
}

/** How many binary frames belong to a text frame, and the packet once they are there. */
export interface IncomingPacket<Packet> {
  attachmentCount: number;
  open(attachments: Uint8Array[]): Packet;
}

/** Fails for a text that is no packet. */
export function decodePacket<Packet extends PagePacket | MainPacket>(
  text: string,
): IncomingPacket<Packet> {
  const frame: unknown = JSON.parse(text);
  if (!Array.isArray(frame) || !Number.isSafeInteger(frame[0]) || frame[0] < 0) {
    throw new TypeError('Not a bridge packet');
  }
  const [attachmentCount, body] = frame as [number, unknown];
  if (typeof body !== 'object' || body === null || !('kind' in body)) {
    throw new TypeError('Not a bridge packet');
  }
  // Most packets have nothing but what JSON can say, and are whole already.
  const hasMarks = text.includes(`"${MARK}"`);
  return {
    attachmentCount,
    open: (attachments) => (hasMarks ? unpack(body, attachments) : body) as Packet,
  };
}

function pack(value: unknown, attachments: Uint8Array[]): unknown {
  switch (typeof value) {
    case 'undefined':
      return { [MARK]: 'undefined' };
    case 'number':
      return Number.isFinite(value) ? value : { [MARK]: 'number', text: String(value) };
    case 'string':
    case 'boolean':
      return value;
    case 'object':
      return value === null ? null : packObject(value, attachments);
    default:
      throw new TypeError(`A ${typeof value} cannot cross the bridge`);
  }
}

function packObject(value: object, attachments: Uint8Array[]): unknown {
  if (Array.isArray(value)) return value.map((element) => pack(element, attachments));
  const bytes = bytesOf(value);
  if (bytes) return { [MARK]: 'bytes', at: attachments.push(bytes) - 1 };
  if (value instanceof Error) {
    return { [MARK]: 'error', name: value.name, message: value.message, stack: value.stack };
  }
  const record: Record<string, unknown> = {};
  for (const [key, field] of Object.entries(value)) {
    // A field that is there but undefined reads like one that is absent.
    if (field !== undefined) define(record, key, pack(field, attachments));
  }
  return MARK in record ? { [MARK]: 'record', record } : record;
}

function unpack(value: unknown, attachments: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((element) => unpack(element, attachments));
  const record = value as Record<string, unknown>;
  if (!(MARK in record)) return unpackFields(record, attachments);
  switch (record[MARK]) {
    case 'undefined':
      return undefined;
    case 'number':
      return Number(record.text);
    case 'bytes': {
      const bytes = attachments[Number(record.at)];
      if (!bytes) throw new TypeError('Bytes are missing from a bridge packet');
      return bytes;
    }
    case 'error': {
      const error = new Error(String(record.message));
      error.name = String(record.name);
      if (typeof record.stack === 'string') error.stack = record.stack;
      return error;
    }
    case 'record':
      return unpackFields(record.record as Record<string, unknown>, attachments);
    default:
      throw new TypeError('Unknown mark in a bridge packet');
  }
}

function unpackFields(record: Record<string, unknown>, attachments: Uint8Array[]): unknown {
  const fields: Record<string, unknown> = {};
  for (const [key, field] of Object.entries(record)) {
    define(fields, key, unpack(field, attachments));
  }
  return fields;
}

/** A plain assignment to "__proto__" would change the record's prototype instead. */
function define(record: Record<string, unknown>, key: string, value: unknown): void {
  if (key === '__proto__') {
    Object.defineProperty(record, key, {
      value,
      enumerable: true,
      configurable: true,
      writable: true,
    });
  } else {
    record[key] = value;
  }
}

function bytesOf(value: object): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value;
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (ArrayBuffer.isView(value)) {
    return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  }
  return undefined;
}
