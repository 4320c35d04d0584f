import i18next from 'i18next';
import { showNotice } from '../../core/notices';

/** Calls can't be placed from this window yet. */
export function showThatCallsAreMissing(): void {
  showNotice(i18next.t('phoneNumbers.errors.not_found'));
}
