import type { TFunction } from 'i18next';
import type { MessageRow } from '../../../bridge';
import { asRecord, finiteNumber } from '../../core/net';
import { formatClock } from '../../core/times';
import { parseMessageMetadata } from '../helpers';
import type { ChatItem } from '../types';

export type QuoteKind = 'image' | 'video' | 'audio' | 'document' | 'location' | 'text';

/** Where the small picture of a quoted picture or video may be. */
export type QuotePictureSource = Partial<
  Pick<
    MessageRow,
    | 'message_type'
    | 'file_local_path'
    | 'thumbnail_url'
    | 'file_url'
    | 'conversation_type'
    | 'group_id'
  >
>;

export interface QuoteEssentials {
  kind: QuoteKind;
  texto: string;
  /** Of an audio, when it is known. */
  seconds?: number;
}

export type QuoteSummary =
  /** The quoted message isn't there. */
  { hay: false } | ({ hay: true; autor: string; foto?: QuotePictureSource } & QuoteEssentials);

const KINDS = new Map<string, QuoteKind>([
  ['image', 'image'],
  ['video', 'video'],
  ['audio', 'audio'],
  ['voice', 'audio'],
  ['document', 'document'],
  ['file', 'document'],
  ['location', 'location'],
]);

export function toQuoteSummary(item: ChatItem | null | undefined): QuoteSummary {
  if (!item) return { hay: false };
  const { conMiniatura, ...essentials } = quoteEssentials(item);
  const { thumbnailUrl, url } = item.attachment ?? {};
  return {
    hay: true,
    autor: item.author.name,
    ...essentials,
    ...(conMiniatura && { foto: { thumbnail_url: thumbnailUrl, file_url: url } }),
  };
}

/** What a quote tells of a message, be it of a chat or a stored one. */
export function quoteEssentials(
  message: ChatItem | MessageRow,
): QuoteEssentials & { conMiniatura: boolean } {
  const {
    message_type,
    kind: itemKind,
    text,
    metadata,
  } = message as Partial<ChatItem & MessageRow>;
  const kind = KINDS.get(message_type || itemKind || '') ?? 'text';
  return {
    kind,
    texto: text?.trim() ?? '',
    conMiniatura: kind === 'image' || kind === 'video',
    ...(kind === 'audio' && { seconds: secondsOf(metadata) }),
  };
}

/** The one line of a quote. */
export function quoteLine({ kind, texto, seconds }: QuoteEssentials, t: TFunction): string {
  if (texto) return texto;
  // Of a kind that only other versions know.
  if (kind === 'text') return t('conversations.lastMessage.file');
  const line = `${SIGNS[kind]} ${t(`chat.messageTypes.${kind}`)}`;
  return seconds === undefined ? line : `${line} ${formatQuoteDuration(seconds)}`;
}

const SIGNS = { image: '📷', video: '🎥', audio: '🎤', document: '📄', location: '📍' };

/** "1:05" */
export function formatQuoteDuration(seconds: number): string {
  return formatClock(Math.round(seconds));
}

function secondsOf(metadata: unknown): number | undefined {
  const details = typeof metadata === 'string' ? parseMessageMetadata(metadata) : metadata;
  const seconds = finiteNumber(asRecord(details).duration) ?? 0;
  return seconds > 0 ? seconds : undefined;
}
