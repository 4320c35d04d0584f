import { useEffect, useEffectEvent } from 'react';
import { useReconnection } from '../../core/sockets';
import type { MessageFile } from './useMessageFile';

/** Fetches a file that could not be had before: when it is shown again, and when the line is back. */
export function useFailedDownload({ status, download }: MessageFile): void {
  const hasFailed = status === 'failed';
  const tryOnce = useEffectEvent(() => {
    if (hasFailed) void download();
  });
  useEffect(() => tryOnce(), []);
  useReconnection({ isUnderWay: status === 'downloading', hasFailed }, download);
}
