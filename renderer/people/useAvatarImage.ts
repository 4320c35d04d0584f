import { logger, urlTemplate } from '../core/log';
import { resolveAvatarUrl } from '../core/net';
import { usePictureLoss } from '../core/ui';

/**
 * The address of somebody's picture, until the picture fails to load: then the caller, which says so
 * with `alPerderse`, shows the initials.
 */
export function useAvatarImage(address: string | null | undefined) {
  const resolved = resolveAvatarUrl(address);
  const [isLost, lose] = usePictureLoss(resolved);
  return {
    url: isLost ? undefined : resolved,
    alPerderse() {
      logger.network.warn('[avatar] No se pudo cargar la imagen:', urlTemplate(resolved ?? ''));
      lose();
    },
  };
}
