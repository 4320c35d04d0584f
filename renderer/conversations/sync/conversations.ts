import { logger } from '../../core/log';
import { MessagesDatabase, type StoredConversation } from '../../store';
import { readSentTime } from '../messages';
import type { SyncConversation } from './syncAnswer';
import type { SyncRun } from './syncRun';

const database = MessagesDatabase.getInstance();

export async function storeSyncConversations(
  items: SyncConversation[],
  run: SyncRun,
): Promise<void> {
  for (const item of items) {
    run.checkAccount();
    if (item.is_deleted) {
      await database.deleteConversation(item.id);
      continue;
    }
    if (!item.user_id) {
      logger.messaging.warn('[SyncService] Conversación sin la otra persona:', item.id);
      continue;
    }
    await database.upsertConversation({
      id: item.id,
      user_id: item.user_id,
      username: item.username ?? '',
      display_name: item.display_name,
      avatar_url: item.avatar_url,
      preferred_language: item.preferred_language,
      last_message: item.last_message_preview ?? null,
      last_message_time: readSentTime(item.last_message_time) ?? readSentTime(item.updated_at),
      unread_count: item.unread_count ?? 0,
      is_group: false,
    });
  }
}

/** What the item doesn't tell stays as it is. An unknown conversation needs a person at least. */
export async function patchSyncConversation(item: SyncConversation, run: SyncRun): Promise<void> {
  if (!item.id) return;
  const stored = await database.getConversation(item.id);
  if (!stored && !(item.user_id && item.username)) return;
  await storeSyncConversations([{ ...(stored && toItem(stored)), ...item }], run);
}

function toItem(stored: StoredConversation): Partial<SyncConversation> {
  const { user_id, username, display_name, avatar_url, preferred_language } = stored;
  const { last_message: last_message_preview, last_message_time, unread_count } = stored;
  return {
    user_id,
    username,
    display_name,
    avatar_url,
    preferred_language,
    last_message_preview,
    last_message_time,
    unread_count,
  };
}
