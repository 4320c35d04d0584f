import type { CallWindowRecord } from '../../../bridge';
import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { callStore } from '../oneToOne/callStore';

/**
 * Rejects when the window does not open. There is one at most: while it shows another call, the new
 * one is ended, or the person at its other side would wait alone.
 */
export async function openCallWindow(record: CallWindowRecord): Promise<void> {
  const { endCall } = callStore.getState();
  const answer = await desktopApi.callWindow.open(record);
  if (!answer.success) {
    // One that was answered can go on in the main window.
    if (record.callDirection === 'outgoing') await endCall();
    throw new Error(answer.error);
  }
  if (!answer.alreadyOpen) return;
  logger.call.warn('[CallWindow] Ya hay una llamada en su ventana: la nueva se cuelga');
  await endCall();
}
