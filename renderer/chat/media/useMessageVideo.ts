import { useCallback, useEffect, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { fetchServerFile, isFileHere, isGoneFromServer, openLocalFile } from '../../conversations';
import { whileWanted } from '../../core/answers';
import { logger } from '../../core/log';
import { useLoadedFile } from './useLoadedFile';
import type { MessageFile } from './useMessageFile';

/** The picture that stands for a video. */
export function usePoster({ thumbnail_local_path, thumbnail_url, group_id }: MessageRow) {
  const load = useCallback(async () => {
    if (thumbnail_local_path) {
      const local = await openLocalFile(thumbnail_local_path);
      if (local.ok) return local.file;
      logger.messaging.warn('[VideoMessage] Error leyendo thumbnail local:', local.reason);
    }
    if (!thumbnail_url) return null;
    const copy = await fetchServerFile(thumbnail_url, group_id);
    if (copy.ok) return copy.file;
    if (copy.reason === 'not-ours') {
      logger.messaging.warn('[VideoMessage] Miniatura de fuera del servidor, no se pide');
    } else if (copy.reason === 'gone') {
      logger.messaging.warn('[VideoMessage] Thumbnail no encontrado (404)');
    } else {
      const cause = copy.reason === 'failed' ? copy.cause : copy.reason;
      logger.messaging.error('[VideoMessage] Error cargando thumbnail:', cause);
    }
    return null;
  }, [thumbnail_local_path, thumbnail_url, group_id]);
  return useLoadedFile(load);
}

/** Only a video on this computer can be played. True until that is found out. */
export function useIsVideoHere({ localPath, status }: MessageFile): boolean {
  const [missing, setMissing] = useState<{ localPath: string; status: typeof status }>();
  useEffect(() => {
    if (!localPath) return;
    return whileWanted(isFileHere(localPath), (isHere) =>
      setMissing(isHere ? undefined : { localPath, status }),
    );
  }, [localPath, status]);
  // A new download brings it back to where it was.
  const isMissing = missing?.localPath === localPath && missing?.status === status;
  return Boolean(localPath) && !isMissing;
}

/**
 * Read once somebody wants to see it: a chat may hold dozens, of 50 MB each. Undefined while it is being
 * read, null when it can't be.
 */
export function usePlayableVideo(
  { file_local_path }: MessageRow,
  { localPath }: MessageFile,
  isWanted: boolean,
) {
  // Whoever sends the video made this address, and still needs it when the view is gone.
  const lentAddress = file_local_path?.startsWith('blob:') ? file_local_path : undefined;
  const path = localPath === lentAddress ? undefined : localPath;
  const load = useCallback(async () => {
    const local = path && isWanted ? await openLocalFile(path) : null;
    if (!local || local.ok) return local?.file;
    if (local.reason === 'not-found') {
      logger.messaging.warn('[VideoMessage] Video local no encontrado');
    } else if (local.reason === 'unreadable') {
      logger.messaging.error('[VideoMessage] Error leyendo video local:', local.cause);
    }
    return null;
  }, [path, isWanted]);
  const video = useLoadedFile(load);
  return video ?? lentAddress ?? video;
}

/** Asks the service for a video that is not here, before somebody wants to see it. */
export function useAvailabilityCheck(
  { file_id, file_url, group_id }: MessageRow,
  { localPath, status, change }: MessageFile,
): void {
  const isHere = Boolean(localPath) || status === 'downloaded';
  useEffect(() => {
    if (isHere) return;
    const reference = { file_id, file_url, group_id };
    return whileWanted(isGoneFromServer(reference, 'VideoMessage'), (isGone) => {
      if (isGone) change({ isUnavailable: true });
    });
  }, [file_id, file_url, group_id, isHere, change]);
}
