import {
  clearFirstLoadFailed,
  markFirstLoadFailed,
  syncService,
  useMessagesStore,
} from '../../conversations';
import { FIRST_SYNC } from '../startup';

/** For a list that stayed empty because nothing could be fetched. */
export async function reloadConversationList(): Promise<void> {
  const isSynced = await syncService.sync(...FIRST_SYNC);
  await useMessagesStore.getState().loadConversations();
  if (isSynced) clearFirstLoadFailed();
  else markFirstLoadFailed();
}
