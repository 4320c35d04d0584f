import type { Data, User } from '../data';
import { type Answer, ok, type Router, refuse, showPage, textOf } from '../http';
import type { IdentityProvider } from './identityProvider';
import { isPassword } from './passwords';
import type { SignIn } from './signIn';
import { readToken, signToken } from './tokens';

/** How long the link of the confirmation mail holds. */
const REQUEST_LIFETIME_HOURS = 24;
const CONFIRMATION_PATH = '/account-deletion';

/** No mail leaves this service: whoever runs it reads the letters in its output. */
export interface Letter {
  to: string;
  text: string;
  link: string;
}

interface Needs {
  data: Data;
  identityProvider: IdentityProvider;
  signIn: SignIn;
  cancelMeetingsOf(userId: string): void;
  origin(): string;
  sendMail(letter: Letter): void;
}

/** Asking to delete an account. It goes when the link of the mail is opened and confirmed there. */
export function addAccountDeletionCalls(router: Router, needs: Needs): void {
  const { data, identityProvider, signIn, cancelMeetingsOf, origin, sendMail } = needs;
  const { users, signingKey } = data;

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
    if (!user.email) return refuse(400, 'NO_EMAIL');
    const askedAt = Date.now();
    users.update(user.id, { deletion_asked_at: askedAt });
    const token = signToken(signingKey, { aud: CONFIRMATION_PATH, sub: user.id, askedAt });
    sendMail({
      to: user.email,
      text: 'To delete your account, open this link:',
      link: `${origin()}${CONFIRMATION_PATH}?token=${token}`,
    });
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

  router.open('GET', CONFIRMATION_PATH, ({ query }) =>
    findAsker(query)
      ? showPage('Delete your account?', [
          '<p>Your messages, contacts and groups go with it. This can not be undone.</p>',
          '<form method="post"><button>Delete my account</button></form>',
        ])
      : LAPSED,
  );

  router.open('POST', CONFIRMATION_PATH, ({ query }) => {
    const user = findAsker(query);
    if (!user) return LAPSED;
    data.sessions.openOf(user.id).forEach(signIn.close);
    cancelMeetingsOf(user.id);
    data.together(() => deleteAccount(data, user));
    return showPage('Your account is deleted', ['<p>You can close this tab.</p>']);
  });

  /** Whose link this is, as long as they have not taken the request back or made a newer one. */
  function findAsker(query: URLSearchParams): User | null {
    const request = readToken(signingKey, textOf(query.get('token')));
    const user = request?.aud === CONFIRMATION_PATH && users.byId(String(request.sub));
    if (!user || user.deletion_asked_at !== request.askedAt) return null;
    return expiryOf(user) === null ? null : user;
  }
}

const LAPSED: Answer = {
  ...showPage('This link no longer holds', ['<p>The account stays as it is.</p>']),
  status: 410,
};

/** Those who knew the person keep their side of the conversations, with somebody who has no name. */
function deleteAccount(data: Data, user: User): void {
  const { users, contacts, groups, messages, pictures, calls, meetings, meetingChats, jobs } = data;
  for (const { id } of groups.of(user.id)) {
    groups.leave(id, user.id);
    groups.ensureAdmin(id);
    messages.forgetUnread(id, user.id);
  }
  messages.removeAllOf(user.id);
  messages.touchConversationsOf(user.id);
  for (const meetingId of meetingChats.removeAllOf(user.id)) meetings.touch(meetingId);
  contacts.forget(user.id);
  calls.forget(user.id);
  meetings.forget(user.id);
  jobs.forget(user.id);
  data.phoneNumbers.forget(user.id);
  data.voiceFingerprints.forget(user.id);
  data.callerIds.forget(user.id);
  data.referrals.forget(user.id);
  if (user.picture_id) pictures.remove(user.picture_id);
  users.update(user.id, {
    email: null,
    username: null,
    display_name: null,
    password_hash: null,
    google_subject: null,
    picture_id: null,
    deletion_asked_at: null,
  });
}

/** When the pending request lapses, or null without one. */
function expiryOf({ deletion_asked_at: askedAt }: User): number | null {
  const expiresAt = (askedAt ?? 0) + REQUEST_LIFETIME_HOURS * 3_600_000;
  return expiresAt > Date.now() ? expiresAt : null;
}
