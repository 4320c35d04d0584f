/** What was said, and its translations. */
export const TRANSCRIPT_TOPIC = 'tavio.transcript';
/** Who speaks which language. */
export const LANGUAGE_TOPIC = 'tavio.language';

/** Fields without a value are left out. */
export function encodeDataPacket(packet: Record<string, unknown>): Uint8Array<ArrayBuffer> {
  return new TextEncoder().encode(JSON.stringify(packet));
}

/** Null for anything but one JSON object: anybody in the room can send bytes. */
export function decodeDataPacket(bytes: Uint8Array): Record<string, unknown> | null {
  try {
    const packet = JSON.parse(new TextDecoder().decode(bytes));
    return typeof packet === 'object' && !Array.isArray(packet) ? packet : null;
  } catch {
    return null;
  }
}
