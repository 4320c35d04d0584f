import { useCallback } from 'react';
import { fetchServerFile, fileReference } from '../../conversations';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { base64ToBytes } from '../../core/helpers';
import { logger } from '../../core/log';
import { isTrustedHost } from '../../core/net';
import { useLoadedFile } from '../media';

/**
 * Where the picture of a preview may come from. The host of a received one would learn who reads the
 * message, and when.
 */
export function previewImageAddress(image: unknown, isOwn: boolean): string | undefined {
  if (typeof image !== 'string' || !image) return undefined;
  return isOwn || isTrustedHost(image) ? image : undefined;
}

/** The picture of a page that one links to oneself. Its host hears from the main process only. */
export function useOwnPreviewImage(address: string | undefined): string | null | undefined {
  const load = useCallback(async () => {
    if (!address || /^(data|blob):/.test(address)) return address;
    if (!hasDesktop()) return null;
    try {
      const picture = await desktopApi.descargarImagenDeVistaPrevia(address);
      if (!picture.success) return null;
      return new Blob([base64ToBytes(picture.base64)], { type: picture.mimeType || 'image/jpeg' });
    } catch (error) {
      logger.messaging.warn('🖼️ [Preview] No se pudo bajar la imagen de mi propia previa:', error);
      return null;
    }
  }, [address]);
  return useLoadedFile(load);
}

/** The copy of a page's picture that the sender left with the service. */
export function useReceivedPreviewThumbnail(
  fileId: string | undefined,
  { saltar, groupId }: { saltar?: boolean; groupId?: string } = {},
): string | null | undefined {
  const wanted = saltar ? undefined : fileId;
  const load = useCallback(async () => {
    if (!wanted) return null;
    const copy = await fetchServerFile(fileReference(wanted), groupId);
    if (copy.ok) return copy.file;
    const cause = copy.reason === 'failed' ? copy.cause : copy.reason;
    logger.messaging.warn('🖼️ [Preview] Miniatura recibida no se pudo bajar:', cause);
    return null;
  }, [wanted, groupId]);
  return useLoadedFile(load);
}
