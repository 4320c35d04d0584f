import { logger } from '../../core/log';
import { apiClient, asRecord, finiteNumber, nonEmptyText } from '../../core/net';
import { currentAccountId, deletionWish } from '../../core/session';

const PATH = '/users/me/deletion';

const REFUSALS = [
  'UNAUTHORIZED',
  'BAD_PASSWORD',
  'BAD_GOOGLE_TOKEN',
  'NO_EMAIL',
  'LAST_OWNER',
  'MAIL_FAILED',
  'FAILED',
] as const;

export type DeletionRefusal = (typeof REFUSALS)[number];

export type DeletionAnswer =
  | { pedido: true /** 0 when the service doesn't say. */; horasQueDura: number }
  | { pedido: false; motivo: DeletionRefusal /** The service's own words. */; mensaje?: string };

type PendingDeletion =
  { pendiente: false } | { pendiente: true; pedidoEl?: string; caducaEl?: string };

/**
 * Asks the service to delete the account. It only sends a mail; the account goes when the person
 * opens the link in it.
 */
export async function requestAccountDeletion(
  proof: { password: string } | { google_id_token: string },
): Promise<DeletionAnswer> {
  const accountId = currentAccountId();
  // A wrong proof is refused, but the session is as good as before.
  const answer = await apiClient.post(PATH, proof, { on401: 'resource' });
  const { expires_in_hours: hours, error, message } = asRecord(answer.data);
  if (answer.success) {
    if (accountId) deletionWish.note(accountId);
    return { pedido: true, horasQueDura: finiteNumber(hours) ?? 0 };
  }
  const motivo =
    REFUSALS.find((reason) => reason === error) ??
    (answer.status === 401 ? 'UNAUTHORIZED' : 'FAILED');
  logger.auth.warn(`[Borrado] El servidor dice que no: ${motivo}`);
  return { pedido: false, motivo, mensaje: nonEmptyText(message) };
}

/** Nothing when it can't be known. */
export async function getAccountDeletion(): Promise<PendingDeletion | undefined> {
  const accountId = currentAccountId();
  const answer = await apiClient.get(PATH);
  if (!answer.success) return undefined;
  const { pending, asked_at, expires_at } = asRecord(answer.data);
  if (!pending) {
    if (accountId) deletionWish.forget(accountId);
    return { pendiente: false };
  }
  return { pendiente: true, pedidoEl: nonEmptyText(asked_at), caducaEl: nonEmptyText(expires_at) };
}

/** Whether nothing is pending any more. */
export async function cancelAccountDeletion(): Promise<boolean> {
  const accountId = currentAccountId();
  const { success, status } = await apiClient.delete(PATH);
  const isOver = success || status === 404;
  if (isOver && accountId) deletionWish.forget(accountId);
  return isOver;
}

interface SignInMethods {
  conContrasena: boolean;
  conGoogle: boolean;
  conApple: boolean;
}

/** How the person can prove who they are; where the service doesn't say, what may well work. */
export function signInMethodsOf(user: unknown, entroConGoogle: boolean): SignInMethods {
  const { has_password, has_google, has_apple } = asRecord(user);
  if ([has_password, has_google, has_apple].some((flag) => typeof flag === 'boolean')) {
    return {
      conContrasena: has_password === true,
      conGoogle: has_google === true,
      conApple: has_apple === true,
    };
  }
  return { conContrasena: !entroConGoogle, conGoogle: true, conApple: false };
}
