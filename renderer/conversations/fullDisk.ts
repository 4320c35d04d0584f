import i18next from 'i18next';
import { isDiskFull, isWindowActive } from '../core/helpers';
import { showErrorNotice, showNotification } from '../core/notices';

/** Whether the person has read it since there was room the last time. */
let isTold = false;

/** Nobody would know otherwise that what others write is missing. */
export function tellOfFullDisk(failure: unknown): void {
  if (isTold || !isDiskFull(failure)) return;
  isTold = true;
  const text = i18next.t('errors.diskFull');
  showErrorNotice(text);
  if (!isWindowActive()) void showNotification({ title: 'Tavio', body: text });
}

/** To be told once what was missing is stored. */
export function noteRoomOnDisk(): void {
  isTold = false;
}
