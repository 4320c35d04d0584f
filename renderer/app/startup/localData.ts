import i18next from 'i18next';
import { create } from 'zustand';
import { showErrorNotice } from '../../core/notices';
import { openKeyRing } from '../../core/session';
import { openAccountDatabase } from '../../store';

/** What this computer keeps of the signed-in account. Shut, there is nothing to show and nowhere to write. */
export const LocalDataStore = create<{ phase: 'open' | 'shut' | 'opening' }>(() => ({
  phase: 'open',
}));

let tryAgain = () => {};

/** For the person, who may have freed the disk or remembered the key ring's password. */
export const retryLocalData = () => tryAgain();

/** Answers when it is open, however often that takes; false when the account is no longer the current one. */
export async function openLocalData(
  accountId: string,
  { isCurrent, onShut }: { isCurrent: () => boolean; onShut: () => void },
): Promise<boolean> {
  for (let isAsked = true; isCurrent(); ) {
    try {
      await openAccountDatabase(accountId);
      if (isCurrent()) LocalDataStore.setState({ phase: 'open' });
      return isCurrent();
    } catch {
      if (!isCurrent()) return false;
      if (isAsked) showErrorNotice(i18next.t('errors.localDataNotCleared'));
      LocalDataStore.setState({ phase: 'shut' });
      onShut();
      isAsked = await new Promise<boolean>((resolve) => {
        tryAgain = () => resolve(true);
        // The key ring may have opened for another program.
        window.addEventListener('focus', () => resolve(false), { once: true });
      });
      if (!isAsked || !isCurrent()) continue;
      LocalDataStore.setState({ phase: 'opening' });
      await openKeyRing();
    }
  }
  return false;
}
