const SYNC_TOKEN_KEY = 'kolo_sync_token';
const LAST_SYNC_TIME_KEY = 'kolo_last_sync_time';

/** Marks the accounts whose list of meeting chats is there: synchronising only brings its changes. */
export const MEETINGS_LISTED_KEY = 'kolo_meetings_backfilled_v2_';

/** Followed by the account: the number of the database that its synchronisations have filled. */
export const SYNCED_DATABASE_KEY = 'tavio.base.sincronizada.';

/** Where an account keeps how far it has synchronised, and when that was. */
export function syncKeyNames(ownerId?: string | null) {
  const end = ownerId ? `_${ownerId}` : '';
  return { testigo: SYNC_TOKEN_KEY + end, cuando: LAST_SYNC_TIME_KEY + end };
}
