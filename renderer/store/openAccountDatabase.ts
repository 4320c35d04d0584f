import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';
import { hasDatabase } from './accountDatabase';

/** From here on what this window stores is this account's. Throws when there is no way to keep it. */
export async function openAccountDatabase(accountId: string): Promise<'abierta' | 'sin-puente'> {
  if (!hasDatabase()) return 'sin-puente';
  const answer = await desktopApi.db.openForUser(accountId);
  if (answer.success) return 'abierta';
  logger.auth.error('[Datos] No se ha podido abrir la base de esta cuenta:', answer.error);
  throw new Error('LOCAL_DB_NOT_OPENED');
}
