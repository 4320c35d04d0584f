import { logger } from '../../core/log';
import { asRecord, finiteNumber, readText } from '../../core/net';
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
    const fields = asRecord(item);
    const text = (name: keyof SyncConversation) => readText(fields, name) ?? null;
    const userId = text('user_id');
    if (!item.id || !userId) {
      logger.messaging.warn('[SyncService] Conversación sin la otra persona:', item.id);
      continue;
    }
    await database.upsertConversation({
      id: item.id,
      user_id: userId,
      username: text('username') ?? '',
      display_name: text('display_name'),
      avatar_url: text('avatar_url'),
      preferred_language: text('preferred_language'),
      last_message: text('last_message_preview'),
      last_message_time: readSentTime(item.last_message_time) ?? readSentTime(item.updated_at),
      unread_count: finiteNumber(item.unread_count) ?? 0,
      is_group: false,
    });
  }
}

/** What the item doesn't tell stays as it is. An unknown conversation needs a person at least. */
export async function patchSyncConversation(item: SyncConversation, run: SyncRun): Promise<void> {
  if (!item.id) return;
  const stored = await database.getConversation(item.id);
  const user_id = readText(asRecord(item), 'user_id') ?? stored?.user_id;
  const username = readText(asRecord(item), 'username') ?? stored?.username;
  if (!stored && !(user_id && username)) return;
  await storeSyncConversations(
    [{ ...(stored && toItem(stored)), ...item, user_id, username }],
    run,
  );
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
