import { useCallback } from 'react';
import { fetchServerFile } from '../../conversations';
import { logger } from '../../core/log';
import { useLoadedFile } from '../media';

/** A picture that the service shows to signed-in people only. */
export function useImagenConTestigo(address: string | undefined): string | undefined {
  const load = useCallback(async () => {
    if (!address) return null;
    const picture = await fetchServerFile(address);
    if (picture.ok) return picture.file;
    if (picture.reason === 'not-ours') {
      logger.messaging.warn(
        '[ImagenConTestigo] Dirección que no es de nuestro servidor: no se pide',
      );
    } else {
      const cause = picture.reason === 'failed' ? picture.cause : picture.reason;
      logger.messaging.warn('[ImagenConTestigo] No se pudo traer la imagen:', cause);
    }
    return null;
  }, [address]);
  return useLoadedFile(load) ?? undefined;
}
