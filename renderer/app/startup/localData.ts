import i18next from 'i18next';
import { create } from 'zustand';
import { showErrorNotice } from '../../core/notices';
import { KeyRingStore, openKeyRing } from '../../core/session';
import { DatabaseShut, openAccountDatabase, type WhyShut } from '../../store';

interface LocalData {
  phase: 'open' | 'shut' | 'opening';
  /** Why it is shut. */
  reason?: WhyShut;
}

/** What this computer keeps of the signed-in account. Shut, there is nothing to show and nowhere to write. */
export const LocalDataStore = create<LocalData>(() => ({ phase: 'open' }));

const EXPLANATIONS = {
  shut: 'keyRing.body',
  missing: 'keyRing.missing',
  'disk-full': 'errors.diskFull',
  other: 'errors.localDataNotCleared',
} as const;

/** For the person, who may be able to mend it. */
export const explainShut = (reason?: WhyShut) => EXPLANATIONS[reason ?? 'other'];

let tryAgain = () => {};

/** For the person, who may have freed the disk or remembered the key ring's password. */
export const retryLocalData = () => tryAgain();

/** Answers when it is open, however often that takes; false when the account is no longer the current one. */
export async function openLocalData(
  accountId: string,
  { isCurrent, onShut }: { isCurrent: () => boolean; onShut: () => void },
): Promise<boolean> {
  let isKeyRingLeftShut = KeyRingStore.getState().phase === 'left-shut';
  for (let isAsked = true; isCurrent(); ) {
    try {
      await openAccountDatabase(accountId, { isKeyRingLeftShut });
      if (isCurrent()) LocalDataStore.setState({ phase: 'open' });
      return isCurrent();
    } catch (error) {
      if (!isCurrent()) return false;
      // The answer was lost, as in a sleep: that says nothing about the database.
      if (!(error instanceof DatabaseShut)) continue;
      const { reason } = error;
      const isFirstQuestion = reason === 'shut' && !isKeyRingLeftShut;
      const isToldElsewhere = reason === 'shut' || reason === 'missing';
      if (isAsked && !isToldElsewhere) showErrorNotice(i18next.t(explainShut(reason)));
      LocalDataStore.setState({ phase: 'shut', reason });
      onShut();
      isAsked = isFirstQuestion || (await isWishOfPerson());
      if (!isAsked || !isCurrent()) continue;
      LocalDataStore.setState({ phase: 'opening' });
      await openKeyRing();
      isKeyRingLeftShut = true;
    }
  }
  return false;
}

/** Waits until it is worth another try. */
function isWishOfPerson(): Promise<boolean> {
  return new Promise((resolve) => {
    tryAgain = () => resolve(true);
    // The key ring may have opened for another program.
    window.addEventListener('focus', () => resolve(false), { once: true });
  });
}
