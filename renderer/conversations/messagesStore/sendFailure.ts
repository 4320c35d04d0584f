import i18next from 'i18next';
import { showErrorNotice } from '../../core/notices';

/** A text that could not be stored goes nowhere: its writer has it back, and learns why. */
export function tellSendFailure(error: unknown): void {
  const isDiskFull = /disk is full|ENOSPC/.test(String(error));
  showErrorNotice(i18next.t(isDiskFull ? 'errors.diskFull' : 'chat.errors.sendFailed'));
}
