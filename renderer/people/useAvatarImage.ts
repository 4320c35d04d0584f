import { useState } from 'react';
import { logger, urlTemplate } from '../core/log';
import { resolveAvatarUrl } from '../core/net';

/**
 * The address of somebody's picture, until the picture fails to load: then the caller, which says so
 * with `alPerderse`, shows the initials.
 */
export function useAvatarImage(address: string | null | undefined) {
  const resolved = resolveAvatarUrl(address);
  const [picture, setPicture] = useState({ address: resolved, isLost: false });
  // Another picture gets its own try.
  if (picture.address !== resolved) setPicture({ address: resolved, isLost: false });
  return {
    url: picture.isLost ? undefined : resolved,
    alPerderse() {
      logger.network.warn('[avatar] No se pudo cargar la imagen:', urlTemplate(resolved ?? ''));
      setPicture({ address: resolved, isLost: true });
    },
  };
}
