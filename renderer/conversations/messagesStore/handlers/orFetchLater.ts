import { watchAccount } from '../../../store';
import { tellOfFullDisk } from '../../fullDisk';
import { synchroniseSoon } from '../../neededFromAbove';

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
      tellOfFullDisk(error);
    }
    throw error;
  }
}
