import i18next from 'i18next';
import { isDiskFull, isWindowActive } from '../../../core/helpers';
import { showErrorNotice, showNotification } from '../../../core/notices';
import { watchAccount } from '../../../store';
import { synchroniseSoon } from '../../neededFromAbove';
import { syncService } from '../../sync';

/** When the person last read that the disk is full. */
let toldAt = 0;

/**
 * Stores what the line has brought. The service tells it only once: what can't be stored would be missing
 * without a trace, so a synchronisation has to bring it. Rejects then, too.
 */
export async function orFetchLater<Value>(store: () => Promise<Value>): Promise<Value> {
  const isSameAccount = watchAccount();
  try {
    return await store();
  } catch (error) {
    if (isSameAccount()) {
      synchroniseSoon();
      if (isDiskFull(error)) tellOfFullDisk();
    }
    throw error;
  }
}

/** Once, until there was room again: the next synchronisation to be completed has stored what is missing. */
function tellOfFullDisk(): void {
  if (toldAt > (syncService.getState().lastSyncTime ?? 0)) return;
  toldAt = Date.now();
  const text = i18next.t('errors.diskFull');
  showErrorNotice(text);
  if (!isWindowActive()) void showNotification({ title: 'Tavio', body: text });
}
