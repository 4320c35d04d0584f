import i18next from 'i18next';
import { logger } from '../core/log';
import { showErrorNotice } from '../core/notices';
import { MicrophoneArbiter } from '../core/sound';

/** Says so to who is in a call, or talks with somebody at this computer, and answers whether it did. */
export function refuseSecondCall(): boolean {
  if (MicrophoneArbiter.canBegin('call')) return false;
  tellOfRunningCall();
  return true;
}

export function tellOfRunningCall(): void {
  logger.call.warn('Ya hay una llamada en marcha');
  showErrorNotice(i18next.t('phoneNumbers.errors.call_in_progress'));
}
