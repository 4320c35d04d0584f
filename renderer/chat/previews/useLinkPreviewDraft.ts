import { useCallback, useRef, useState } from 'react';
import type { LinkPreview } from '../../../bridge';
import { linkPreviewService } from '../../conversations';
import { logger } from '../../core/log';

/** What the page behind the first link of a text that is being written says of itself. */
export function useLinkPreviewDraft() {
  const [preview, setPreview] = useState<LinkPreview | null>(null);
  const [cargando, setCargando] = useState(false);
  const lookedAt = useRef<string | null>(null);
  /** Where the shown preview was found: the page may name another address as its own. */
  const foundAt = useRef<string | null>(null);

  const limpia = useCallback(() => {
    lookedAt.current = null;
    setPreview(null);
    setCargando(false);
  }, []);

  const mira = useCallback(
    async (text: string) => {
      const address = linkPreviewService.extractFirstUrl(text);
      if (!address) return limpia();
      if (address === lookedAt.current) return;
      lookedAt.current = address;
      setCargando(true);
      const found = await linkPreviewService.fetchPreview(address).catch((error) => {
        logger.messaging.error('[VistaPrevia] No se pudo leer el enlace:', error);
        return null;
      });
      // The writer may have gone on to another link.
      if (address !== lookedAt.current) return;
      if (found) {
        foundAt.current = address;
        setPreview(found);
      }
      setCargando(false);
    },
    [limpia],
  );

  /** What goes along with a text: its link may have changed or gone since the last look. */
  const previewFor = (text: string): LinkPreview | null =>
    linkPreviewService.extractFirstUrl(text) === foundAt.current ? preview : null;

  return { preview, cargando, mira, limpia, previewFor };
}
