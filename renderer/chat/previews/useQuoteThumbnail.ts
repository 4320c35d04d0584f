import { useCallback } from 'react';
import { fetchServerFile, openLocalFile } from '../../conversations';
import { logger } from '../../core/log';
import { useLoadedFile } from '../media';
import type { QuotePictureSource } from './quotes';

/** The small picture beside a quote, if there is one. */
export function useQuoteThumbnail(
  source: QuotePictureSource | null | undefined,
  { saltar = false }: { saltar?: boolean } = {},
): string | undefined {
  // What a video has on this computer is no picture.
  const path = source?.message_type === 'video' ? undefined : source?.file_local_path;
  const reference = source?.thumbnail_url || source?.file_url;
  const groupId = source?.conversation_type === 'group' ? source.group_id : undefined;
  const load = useCallback(async () => {
    if (saltar) return null;
    const local = path ? await openLocalFile(path) : null;
    if (local?.ok) return local.file;
    if (!reference) return null;
    const copy = await fetchServerFile(reference, groupId);
    if (copy.ok) return copy.file;
    if (copy.reason === 'not-ours') {
      logger.messaging.warn('[ReplyQuote] miniatura de fuera del servidor, no se pide');
    } else {
      const cause = copy.reason === 'failed' ? copy.cause : copy.reason;
      logger.messaging.warn('[ReplyQuote] no se pudo traer la miniatura de la cita:', cause);
    }
    return null;
  }, [saltar, path, reference, groupId]);
  return useLoadedFile(load) ?? undefined;
}
