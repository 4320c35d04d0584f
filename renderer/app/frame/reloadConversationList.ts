import { clearFirstLoadFailed, markFirstLoadFailed, syncService } from '../../conversations';
import { FIRST_SYNC, showNews } from '../startup';

/** For a list that stayed empty because nothing could be fetched. */
export async function reloadConversationList(): Promise<void> {
  const isSynced = await syncService.sync(...FIRST_SYNC);
  await showNews();
  if (isSynced) clearFirstLoadFailed();
  else markFirstLoadFailed();
}
