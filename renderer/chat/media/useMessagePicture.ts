import { useEffect, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { fetchServerFile, openLocalFile } from '../../conversations';
import { logger } from '../../core/log';
import { fetchFile } from '../../core/net';
import { useBlobUrlState } from '../../people';
import type { MessageFile } from './useMessageFile';

/** The picture of a message: from this computer, else the small or whole copy of the service. */
export function useMessagePicture(message: MessageRow, { localPath, change }: MessageFile) {
  const { file_url, group_id } = message;
  const reference = message.thumbnail_url || file_url;
  const [picture, hold] = useBlobUrlState();
  const [isLoading, setIsLoading] = useState(false);

  useEffect(() => {
    let isOver = false;
    const show = (file: Blob | string) =>
      hold(file instanceof Blob ? URL.createObjectURL(file) : file);
    const load = async () => {
      const local = localPath && (await openLocalPicture(localPath));
      if (isOver) return;
      if (local) return show(local);
      setIsLoading(true);
      const copy = await fetchCopy(reference, group_id);
      if (isOver) return;
      setIsLoading(false);
      change({ isUnavailable: copy === 'gone' });
      if (copy && copy !== 'gone') show(copy);
    };
    void load();
    return () => {
      isOver = true;
      setIsLoading(false);
    };
  }, [localPath, reference, group_id, hold, change]);

  return { picture, isLoading, giveUp: () => hold(undefined) };
}

const LOCAL_PROBLEMS = {
  released: 'Blob URL expirado, intentando servidor...',
  'not-found': 'Archivo local no encontrado, intentando servidor...',
  unreadable: 'Error leyendo archivo local:',
};

async function openLocalPicture(path: string): Promise<Blob | undefined> {
  const local = await openLocalFile(path);
  // An address within the page is lent: who sends the picture still needs it when this view is gone.
  if (local.ok) return typeof local.file === 'string' ? copyOf(local.file) : local.file;
  if (local.reason !== 'not-on-disk') {
    const cause = local.reason === 'unreadable' ? [local.cause] : [];
    logger.messaging.warn(`🖼️ [ImageMessage] ${LOCAL_PROBLEMS[local.reason]}`, ...cause);
  }
  return undefined;
}

function copyOf(address: string): Promise<Blob | undefined> {
  return fetchFile(address)
    .then((answer) => answer.blob())
    .catch(() => undefined);
}

async function fetchCopy(
  reference: string | null | undefined,
  groupId: string | null | undefined,
): Promise<Blob | string | undefined | 'gone'> {
  if (!reference) {
    logger.messaging.warn('🖼️ [ImageMessage] No hay URL de imagen disponible');
    return undefined;
  }
  const copy = await fetchServerFile(reference, groupId);
  if (copy.ok) return copy.file;
  if (copy.reason === 'not-ours') {
    logger.messaging.warn('🖼️ [ImageMessage] Imagen de fuera del servidor, no se pide');
    return undefined;
  }
  if (copy.reason === 'gone') {
    logger.messaging.error('🖼️ [ImageMessage] Imagen no encontrada en servidor (404)');
    return 'gone';
  }
  const cause = copy.reason === 'failed' ? copy.cause : 'No credential to load the image with';
  logger.messaging.error('🖼️ [ImageMessage]', cause);
  // The page may still have it from before.
  return copy.address;
}
