import i18next from 'i18next';
import { showNotice } from '../../core/notices';

/** Video calls and calls with groups can't be placed from this window yet. */
export function sayThatCallsAreMissing(): void {
  showNotice(i18next.t('phoneNumbers.errors.not_found'));
}
