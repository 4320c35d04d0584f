import i18next from 'i18next';
import { isDiskFull } from '../../core/helpers';
import { showErrorNotice } from '../../core/notices';
import { UploadRefused } from '../messages';

/** What could not be stored or uploaded goes nowhere: its sender learns why. */
export function tellSendFailure(error: unknown, what: 'text' | 'file'): void {
  showErrorNotice(reasonOf(error, what));
}

function reasonOf(error: unknown, what: 'text' | 'file'): string {
  if (error instanceof UploadRefused && error.message) return error.message;
  if (isDiskFull(error)) return i18next.t('errors.diskFull');
  return i18next.t(what === 'text' ? 'chat.errors.sendFailed' : 'files.uploadErrors.uploadError');
}
