import { desktopApi } from '../core/desktop';
import { isDiskFull } from '../core/helpers';
import { logger } from '../core/log';
import { type KeyRingTrouble, troubleIn } from '../core/session';
import { hasDatabase } from './accountDatabase';

export type WhyShut = KeyRingTrouble | 'disk-full';

/** The main process has answered that it can't open the database now. */
export class DatabaseShut extends Error {
  constructor(readonly reason?: WhyShut) {
    super('LOCAL_DB_NOT_OPENED');
  }
}

/**
 * From here on what this window stores is this account's. Throws when there is no way to keep it. A first
 * database is made without the key ring once the person has left that shut.
 */
export async function openAccountDatabase(
  accountId: string,
  { isKeyRingLeftShut = false } = {},
): Promise<'abierta' | 'sin-puente'> {
  if (!hasDatabase()) return 'sin-puente';
  const answer = await desktopApi.db.openForUser(accountId, isKeyRingLeftShut);
  if (answer.success) return 'abierta';
  logger.auth.error('[Datos] No se ha podido abrir la base de esta cuenta:', answer.error);
  throw new DatabaseShut(isDiskFull(answer.error) ? 'disk-full' : troubleIn(answer));
}

/** Each database has one of its own, but for those of earlier versions, which have 0. NaN when unknown. */
export async function openDatabaseNumber(): Promise<number | null> {
  if (!hasDatabase()) return null;
  const sql = 'SELECT user_version AS number FROM pragma_user_version';
  const answer = await desktopApi.db.get(sql, []).catch(() => null);
  return Number(answer?.success ? answer.data?.number : undefined);
}
