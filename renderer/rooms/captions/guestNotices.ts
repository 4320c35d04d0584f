import { logger } from '../../core/log';
import { asList, asRecord, nonEmptyText, readName } from '../../core/net';
import { decodeDataPacket } from '../conventions';

/** A guest whose language somebody has set. */
export interface TranslatedGuest {
  id: string;
  name: string;
  language: string;
  /** The identity of who set it. */
  set_by: string;
}

const KINDS = ['untranslated_speaker', 'guest_state', 'guest_promoted', 'guest_demoted'] as const;

/** What the service tells a room about the guests' translation. */
export interface ServiceNotice {
  type: (typeof KINDS)[number];
  source_user?: unknown;
  display_name?: unknown;
  language?: unknown;
  /** JSON in a text: see `parseGuestList`. */
  guests?: unknown;
  timestamp?: unknown;
}

export function parseServiceNotice(payload: Uint8Array): ServiceNotice | null {
  const packet = decodeDataPacket(payload);
  const type = KINDS.find((kind) => kind === packet?.type);
  return type ? { ...packet, type } : null;
}

export function parseGuestList(guests: unknown): TranslatedGuest[] {
  if (typeof guests !== 'string') return [];
  try {
    return asList(JSON.parse(guests)).flatMap(readGuest);
  } catch {
    logger.call.warn('[Invitados] La lista de invitados no era JSON válido');
    return [];
  }
}

function readGuest(value: unknown): TranslatedGuest[] {
  const fields = asRecord(value);
  const [id, language] = [nonEmptyText(fields.id), nonEmptyText(fields.language)];
  if (!id || !language) return [];
  const [name = '', set_by = ''] = [readName(fields.name), nonEmptyText(fields.set_by)];
  return [{ id, name, language, set_by }];
}
