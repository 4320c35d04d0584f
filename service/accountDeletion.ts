import type { User, Users } from './data';
import { ok, type Router, refuse } from './http';
import type { IdentityProvider } from './identityProvider';
import { isPassword } from './passwords';

/** How long the link of the confirmation mail would hold. */
const REQUEST_LIFETIME_HOURS = 24;

/**
 * Asking to delete an account. It would be deleted by opening the link of a mail; since no mail
 * leaves this service, every request lapses.
 */
export function addAccountDeletionCalls(
  router: Router,
  users: Users,
  identityProvider: IdentityProvider,
): void {
  router.signedIn('POST', '/api/users/me/deletion', async ({ user, readJson }) => {
    const body = await readJson();
    if (typeof body.google_id_token === 'string') {
      const identity = identityProvider.readIdToken(body.google_id_token);
      if (!identity || identity.subject !== user.google_subject) {
        return refuse(403, 'BAD_GOOGLE_TOKEN');
      }
    } else if (!(await isPassword(String(body.password ?? ''), user.password_hash))) {
      return refuse(403, 'BAD_PASSWORD');
    }
    users.update(user.id, { deletion_asked_at: Date.now() });
    return ok({ expires_in_hours: REQUEST_LIFETIME_HOURS });
  });

  router.signedIn('GET', '/api/users/me/deletion', ({ user }) => {
    const expiresAt = expiryOf(user);
    if (expiresAt === null) return ok({ pending: false });
    return ok({
      pending: true,
      asked_at: new Date(user.deletion_asked_at ?? 0).toISOString(),
      expires_at: new Date(expiresAt).toISOString(),
    });
  });

  router.signedIn('DELETE', '/api/users/me/deletion', ({ user }) => {
    if (expiryOf(user) === null) return refuse(404, 'NOT_FOUND');
    users.update(user.id, { deletion_asked_at: null });
    return ok();
  });
}

/** When the pending request lapses, or null without one. */
function expiryOf({ deletion_asked_at: askedAt }: User): number | null {
  const expiresAt = (askedAt ?? 0) + REQUEST_LIFETIME_HOURS * 3_600_000;
  return expiresAt > Date.now() ? expiresAt : null;
}
