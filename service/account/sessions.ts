/*
 * Lists the open sessions of the signed-in account and closes them one by one, all but the current
 * one, or all together. Closing goes through `signIn.closeFromAfar`, never directly through the
 * session store.
 */
import type { Sessions } from '../data';
import { ok, type Router, refuse } from '../http';
import type { SignIn } from './signIn';

/** The devices on which an account is open. */
export function addSessionCalls(router: Router, sessions: Sessions, signIn: SignIn): void {
  router.signedIn('GET', '/api/sessions', ({ user, session: current }) =>
    ok({
      sessions: sessions.openOf(user.id).map((session) => ({
        id: session.id,
        device_info: session.user_agent,
        device_name: session.device_name,
        ip_address: session.address,
        created_at: new Date(session.created_at).toISOString(),
        is_current: session.id === current.id,
      })),
    }),
  );

  router.signedIn('DELETE', '/api/sessions/:id', ({ user, params }) => {
    const session = sessions.open(params.id ?? '');
    // An unknown session gives undefined, which matches no user id, so it gets the same 404 as
    // somebody else's session.
    if (session?.user_id !== user.id) return refuse(404, 'NOT_FOUND');
    signIn.closeFromAfar(session);
    return ok();
  });

  router.signedIn('POST', '/api/sessions/close-others', ({ user, session: current }) => {
    const others = sessions.openOf(user.id).filter(({ id }) => id !== current.id);
    others.forEach(signIn.closeFromAfar);
    return ok();
  });

  router.signedIn('POST', '/api/sessions/close-all', ({ user }) => {
    // Includes the session that makes this call.
    sessions.openOf(user.id).forEach(signIn.closeFromAfar);
    return ok();
  });
}
