import i18next from 'i18next';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';

/** A microphone or camera may be taken by another program, or gone. */
export async function changeDevice(
  change: () => Promise<void>,
  failure: 'call.microphoneFailed' | 'call.deviceError',
): Promise<void> {
  try {
    await change();
  } catch (error) {
    logger.call.error('[Llamada] El micrófono o la cámara no cambia:', error);
    showErrorNotice(i18next.t(failure));
  }
}
