import { syncKeyNames } from '../../conversations';
import { hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { directConversationId, dropConversation } from '../../store';

/** Followed by the user id. Stays for good: once for each account on this computer is enough. */
const READ_REPAIR_KEY = 'tavio.reparado.loLeidoDeLoMio.v1.';

/**
 * Own messages that others had read were once stored as unread. A full synchronisation sets them
 * right. Answers whether there will be one.
 */
export function repairReadState(userId: string | null): boolean {
  if (!userId) return false;
  const marker = READ_REPAIR_KEY + userId;
  try {
    if (localStorage.getItem(marker) !== null) return false;
    localStorage.setItem(marker, String(Date.now()));
    forgetSyncState(userId);
    logger.messaging.info('[SyncService] Reparación de lo leído: se fuerza un sync completo');
    return true;
  } catch (error) {
    logger.messaging.warn('[SyncService] No se pudo preparar la reparación de lo leído:', error);
    return false;
  }
}

/**
 * Messages were once filed in a chat of the person with themself. Without that chat a full
 * synchronisation files them where they belong. Answers whether there was one.
 */
export async function repairSelfChat(userId: string | null): Promise<boolean> {
  if (!userId || !hasDesktop()) return false;
  try {
    if (!(await dropConversation(directConversationId(userId, userId)))) return false;
    forgetSyncState(userId);
    logger.messaging.warn(
      '[Repair] Chat with myself removed; this start does a full sync to refile its messages',
    );
    return true;
  } catch (error) {
    logger.messaging.error('[Repair] Could not check the chat with myself:', error);
    return false;
  }
}

function forgetSyncState(userId: string): void {
  for (const key of Object.values(syncKeyNames(userId))) localStorage.removeItem(key);
}
