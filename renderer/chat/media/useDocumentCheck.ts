import { useEffect } from 'react';
import type { MessageRow } from '../../../bridge';
import { isFileHere, isGoneFromServer } from '../../conversations';
import type { MessageFile } from './useMessageFile';

/** Finds out in time when there is no document any more. */
export function useDocumentCheck(
  { file_id, file_url, group_id }: MessageRow,
  { localPath, change }: MessageFile,
): void {
  useEffect(() => {
    let isOver = false;
    const check = async () => {
      if (localPath && (await isFileHere(localPath))) return;
      const isGone = await isGoneFromServer({ file_id, file_url, group_id }, 'DocumentMessage');
      if (isGone && !isOver) change({ isUnavailable: true });
    };
    void check();
    return () => {
      isOver = true;
    };
  }, [localPath, file_id, file_url, group_id, change]);
}
