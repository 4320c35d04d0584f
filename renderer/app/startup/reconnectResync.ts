import { useEffect } from 'react';
import {
  clearFirstLoadFailed,
  markFirstLoadFailed,
  syncService,
  useMessagesStore,
} from '../../conversations';
import { logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import { FIRST_SYNC } from './startup';

/** A line that drops once often drops again at once. */
const RESYNC_DELAY_MS = 1000;

/** Fetches what was missed while the line for messages was down, unless the service kept it. */
export function useSyncAlReconectar(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    const debouncer = createDebouncer(RESYNC_DELAY_MS, () => {
      // What a running one brings may be older than the drop.
      if (syncService.getState().isSyncing) debouncer.arma();
      else void resync();
    });
    const drops = createDropTracker(debouncer.arma);
    const connected = () => drops.alConectar(messagingSocketService.laSesionSeRecupero());
    messagingSocketService.on('disconnect', drops.alCaer);
    messagingSocketService.on('connect', connected);
    return () => {
      messagingSocketService.off('disconnect', drops.alCaer);
      messagingSocketService.off('connect', connected);
      debouncer.cancela();
    };
  }, [enabled]);
}

/** Acts once, when it has been left alone for the time. */
export function createDebouncer(delayMs: number, act: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancela = () => clearTimeout(timer);
  return {
    arma() {
      cancela();
      timer = setTimeout(act, delayMs);
    },
    cancela,
  };
}

export function createDropTracker(act: () => void) {
  let hasDropped = false;
  return {
    alCaer() {
      hasDropped = true;
    },
    /** Without an answer to whether the service went on where it was, something may be missing. */
    alConectar(resumed: boolean | undefined) {
      const isDue = hasDropped && resumed !== true;
      hasDropped = false;
      if (isDue) act();
    },
  };
}

async function resync(): Promise<void> {
  try {
    if (!(await syncService.sync(...FIRST_SYNC))) return markFirstLoadFailed();
    await useMessagesStore.getState().loadConversations();
    clearFirstLoadFailed();
  } catch (error) {
    logger.general.error('[useSyncAlReconectar] La resincronización se fue por lo alto:', error);
    markFirstLoadFailed();
  }
}
