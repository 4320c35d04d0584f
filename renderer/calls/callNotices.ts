import i18next from 'i18next';
import { callNoticeOf, showNotification, withdrawNotice } from '../core/notices';

/** The notice goes with the ringing. That nobody took the call stays, without a sound. */
export async function endCallNotice(callerId: string, missedCaller?: string): Promise<void> {
  const about = callNoticeOf(callerId);
  await withdrawNotice(about);
  if (missedCaller === undefined) return;
  const body = i18next.t('callHistory.outcome.missed');
  await showNotification({ title: missedCaller, body, silent: true, about });
}
