import { asRecord, nonEmptyText, readText, safeJsonParse, trimmedText } from '../../core/net';
import { TRANSCRIPT_TOPIC } from '../../rooms';

/** Something that was said in a call with the assistant. */
export interface AiCallLine {
  de: 'ia' | 'persona';
  texto: string;
  idioma: string;
  /** The same for a line that arrives twice. */
  id: string;
}

export type AiCallSender = 'yo' | 'la-ia' | 'la-pasarela' | 'mi-propia-voz' | 'no-se-sabe';

const PACKETS: { [Sender in AiCallSender]?: { type: string; de: AiCallLine['de'] } } = {
  'la-ia': { type: 'translation_text', de: 'ia' },
  'mi-propia-voz': { type: 'original_transcript', de: 'persona' },
};
const TOLD_APART_BY = 40;

export function aiCallSenderKind(
  identity: string | null | undefined,
  room: string,
  ownIdentity?: string,
): AiCallSender {
  if (!identity) return 'no-se-sabe';
  if (identity === ownIdentity) return 'yo';
  if (identity === `assistant_${room}`) return 'la-ia';
  if (identity === `ingest_${room}`) return 'la-pasarela';
  return identity.startsWith(`translator_${room}#`) ? 'mi-propia-voz' : 'no-se-sabe';
}

/** Null for what isn't the assistant's words or the person's own. */
export function parseAiCallTranscript(
  payload: Uint8Array | string,
  topic: string | undefined,
  sender: string | undefined,
  room: string,
): AiCallLine | null {
  const kind = aiCallSenderKind(sender, room);
  const expected = PACKETS[kind];
  if (topic !== TRANSCRIPT_TOPIC || !expected) return null;
  const packet = asRecord(safeJsonParse(decode(payload)));
  const texto = trimmedText(packet.text);
  if (!texto || packet.type !== expected.type) return null;
  const time = readText(packet, 'timestamp') ?? '';
  return {
    de: expected.de,
    texto,
    idioma: nonEmptyText(packet.language) ?? '',
    id: nonEmptyText(packet.segment_id) ?? `${kind}:${time}:${texto.slice(0, TOLD_APART_BY)}`,
  };
}

function decode(payload: Uint8Array | string): string {
  if (typeof payload === 'string') return payload;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(payload);
  } catch {
    return '';
  }
}
