/*
 * Adds the calls by which people register, log in and look after their own account. Registration,
 * password login and the Google call each find or make a user and pass it to `signIn.open`, whose
 * result is spread into the answer. The calls behind `router.signedIn` receive the user and
 * session ready-made. Failed logins are counted in one in-memory map, which lasts as long as the
 * process and is shared by all login calls.
 */
import { isLanguage } from '../configuration';
import type { User, Users } from '../data';
import { ok, type Router, refuse, refuseInWords, textOf } from '../http';
import type { People, Pictures } from '../people';
import type { IdentityProvider } from './identityProvider';
import { hashPassword, isPassword } from './passwords';
import type { SignIn } from './signIn';
import type { Tokens } from './tokens';

/**
 * Tavio's settings let these try what is not for everybody yet. They go to the first people who sign
 * up here, and no other service gives them.
 */
const TRIAL_ACCOUNT_IDS = [
  '00000001-0000-4000-8000-000000000000',
  '00000002-0000-4000-8000-000000000000',
];
const MIN_PASSWORD_LENGTH = 8;
const MAX_NAME_LENGTH = 60;
const MAX_FAILED_LOGINS = 10;
const FAILED_LOGINS_WINDOW_MS = 60_000;

interface Needs {
  users: Users;
  tokens: Tokens;
  signIn: SignIn;
  identityProvider: IdentityProvider;
  people: People;
  pictures: Pictures;
  /** An e-mail address counts as confirmed this long after it was given: nobody reads the mail. */
  confirmEmailAfterMs: number;
  /** Fills the account that was just made. */
  welcome(user: User): void;
}

export function addAccountCalls(router: Router, needs: Needs): void {
  const { users, tokens, signIn, identityProvider, people, pictures, welcome } = needs;
  const failedLogins = createFailedLogins();
  // Offers `users.add` the first trial id that no account holds. Once both are held, `find` yields
  // undefined and no id is proposed.
  const addAccount: Users['add'] = (fields) =>
    users.add(
      fields,
      TRIAL_ACCOUNT_IDS.find((id) => !users.byId(id)),
    );
  const ownUser = (user: User) => toOwnUser(user, pictures.addressOf(user.picture_id));

  router.open('POST', '/api/auth/register', async (call) => {
    const body = await call.readJson();
    const missing = missingConsents(body);
    if (missing.length > 0) return refuse(400, 'CONSENT_REQUIRED', { missing });
    const email = textOf(body.email);
    const objection = objectionToEmail(email);
    if (objection) return refuseInWords(400, objection, TEXTS[objection]);
    const password = typeof body.password === 'string' ? body.password : '';
    if (password.length < MIN_PASSWORD_LENGTH) {
      return refuseInWords(400, 'WEAK_PASSWORD', 'weakPassword');
    }
    const passwordHash = await hashPassword(password);
    // Looked up only after the slow hashing. From here to `addAccount` nothing is awaited, so two
    // simultaneous registrations of one address cannot both get through.
    if (users.byEmail(email)) return refuseInWords(409, 'EMAIL_TAKEN', 'emailTaken');
    const user = addAccount({
      email,
      password_hash: passwordHash,
      email_confirmed_at: Date.now() + needs.confirmEmailAfterMs,
    });
    welcome(user);
    return ok({ ...signIn.open(user, call, body), user: ownUser(user) });
  });

  router.open('POST', '/api/auth/login', async (call) => {
    const body = await call.readJson();
    // The same account, however it is written: each spelling would have tries of its own.
    const email = textOf(body.email).toLowerCase();
    // Comes before the password check, so a blocked address costs no hashing. Refused tries are
    // not counted and do not lengthen the wait.
    const waitSeconds = failedLogins.secondsToWait(email);
    if (waitSeconds > 0) return refuse(429, 'TOO_MANY_ATTEMPTS', { retry_after: waitSeconds });
    const user = users.byEmail(email);
    // The check also runs for an unknown address, with null as the hash. `!user` then refuses,
    // whatever the check returned.
    if (!(await isPassword(String(body.password ?? ''), user?.password_hash ?? null)) || !user) {
      failedLogins.add(email);
      return refuseInWords(401, 'BAD_CREDENTIALS', 'badCredentials');
    }
    failedLogins.forget(email);
    return ok({ ...signIn.open(user, call, body), user: ownUser(user) });
  });

  router.open('POST', '/api/auth/google', async (call) => {
    const body = await call.readJson();
    const identity = identityProvider.readIdToken(textOf(body.id_token));
    if (!identity) return refuse(400, 'BAD_GOOGLE_TOKEN');
    // The subject goes first, so an account once linked is still found after its address changes.
    // The address is the fallback and links an existing account to this identity in the update
    // below.
    let user = users.byGoogleSubject(identity.subject) ?? users.byEmail(identity.email);
    const created = !user;
    if (!user) {
      // Consent is asked only when an account would be made. Reading the ID token does not use it
      // up, so the application can repeat the call with the same token once the person has agreed.
      const missing = missingConsents(body);
      if (missing.length > 0) return refuse(400, 'CONSENT_REQUIRED', { missing });
      const language = textOf(body.lang);
      user = addAccount({
        email: identity.email,
        display_name: identity.name,
        preferred_language: isLanguage(language) ? language : null,
      });
      welcome(user);
    }
    // The provider vouches for the address, also for an account that began with a password.
    users.update(user.id, {
      google_subject: identity.subject,
      email_confirmed_at: Math.min(user.email_confirmed_at ?? Date.now(), Date.now()),
    });
    return ok({ ...signIn.open(user, call, body), created });
  });

  router.signedIn('POST', '/api/auth/username', async ({ user, session, readJson }) => {
    const username = textOf((await readJson()).username);
    if (!/^[A-Za-z0-9_]{3,20}$/.test(username)) return refuse(400, 'INVALID_USERNAME');
    const owner = users.byUsername(username);
    // Setting one's own present name again is allowed; only another account's name is a conflict.
    if (owner && owner.id !== user.id) return refuse(409, 'USERNAME_TAKEN');
    users.update(user.id, { username });
    people.announceProfile(user.id);
    return ok({ token: tokens.issue(session) });
  });

  // Tells only whether an account holds the name. The pattern is checked by the call that sets it.
  router.open('GET', '/api/auth/check-username/:name', ({ params }) =>
    ok({ available: !users.byUsername(params.name ?? '') }),
  );

  router.signedIn('POST', '/api/auth/validate-token', ({ user }) => ok({ user: ownUser(user) }));
  router.signedIn('GET', '/api/users/me', ({ user }) => ok({ user: ownUser(user) }));

  router.signedIn('POST', '/api/auth/logout', ({ session }) => {
    signIn.close(session);
    return ok();
  });

  router.signedIn('PATCH', '/api/users/profile', async ({ user, readJson }) => {
    const body = await readJson();
    // Collects only the fields that came as strings, so absent ones stay as they are. Everything
    // is checked before the single update: a bad voice also keeps a good language from being
    // stored.
    const changes: Parameters<Users['update']>[1] = {};
    if (typeof body.preferred_language === 'string') {
      if (!isLanguage(body.preferred_language)) return refuse(400, 'INVALID_LANGUAGE');
      changes.preferred_language = body.preferred_language;
    }
    if (typeof body.voice_gender === 'string') {
      if (!['male', 'female'].includes(body.voice_gender)) return refuse(400, 'INVALID_VOICE');
      changes.voice_gender = body.voice_gender;
    }
    if (typeof body.display_name === 'string') {
      // An empty name is stored as null, which `toOwnUser` shows as an empty string.
      changes.display_name = textOf(body.display_name).slice(0, MAX_NAME_LENGTH) || null;
    }
    users.update(user.id, changes);
    people.announceProfile(user.id);
    return ok({ user: ownUser(users.byId(user.id) ?? user) });
  });

  router.signedIn('POST', '/api/auth/resend-verification', async ({ user, readJson }) => {
    if (isEmailConfirmed(user)) return ok({ already_verified: true });
    // Without a new address the present one is used again, and the confirmation delay starts over.
    // An account with no address at all ends in INVALID_EMAIL.
    const email = textOf((await readJson()).email) || (user.email ?? '');
    const objection = objectionToEmail(email);
    if (objection) return refuse(400, objection);
    const owner = users.byEmail(email);
    if (owner && owner.id !== user.id) return refuse(409, 'EMAIL_TAKEN');
    users.update(user.id, { email, email_confirmed_at: Date.now() + needs.confirmEmailAfterMs });
    return ok();
  });

  // No mail leaves this service. The answer is the same for every address, so that it tells nobody
  // which ones have an account.
  router.open('POST', '/api/auth/recover-password', () => ok());
}

const TEXTS = { INVALID_EMAIL: 'invalidEmail', BAD_EMAIL_DOMAIN: 'badEmailDomain' } as const;

function objectionToEmail(email: string): 'INVALID_EMAIL' | 'BAD_EMAIL_DOMAIN' | null {
  if (!/^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(email)) return 'INVALID_EMAIL';
  // A reserved ending, under which no mail server can ever exist.
  return email.toLowerCase().endsWith('.invalid') ? 'BAD_EMAIL_DOMAIN' : null;
}

/**
 * Only a literal `true` counts as consent, not "true" or 1. A body with just `accept_terms: true`
 * gives `['privacy']`.
 */
function missingConsents(body: Record<string, unknown>): string[] {
  return ['terms', 'privacy'].filter((name) => body[`accept_${name}`] !== true);
}

/**
 * The stored time may lie in the future. The account then becomes confirmed by the clock alone,
 * with no further write.
 */
function isEmailConfirmed(user: User): boolean {
  return user.email_confirmed_at !== null && user.email_confirmed_at <= Date.now();
}

function toOwnUser(user: User, pictureAddress: string | null) {
  return {
    id: user.id,
    username: user.username ?? '',
    display_name: user.display_name ?? '',
    email: user.email,
    avatar_url: pictureAddress,
    preferred_language: user.preferred_language,
    voice_gender: user.voice_gender,
    created_at: new Date(user.created_at).toISOString(),
    updated_at: new Date(user.updated_at).toISOString(),
    is_verified: isEmailConfirmed(user),
    needs: { email_verification: !isEmailConfirmed(user), username: user.username === null },
  };
}

/** Slows down whoever tries passwords. */
function createFailedLogins() {
  const failures = new Map<string, { count: number; since: number }>();
  return {
    secondsToWait(email: string): number {
      const entry = failures.get(email);
      if (!entry || entry.count < MAX_FAILED_LOGINS) return 0;
      // Rounded up, so that nobody is told to return too early. With ten failures, the first at 0
      // s, a try at 20 s is told 40, one at 59.5 s is told 1, and at 60 s the wait is 0.
      return Math.max(0, Math.ceil((entry.since + FAILED_LOGINS_WINDOW_MS - Date.now()) / 1000));
    },
    add(email: string): void {
      const now = Date.now();
      const entry = failures.get(email);
      // The window runs from the first failure, and later ones keep its `since`. After nine
      // failures that began at 0 s, one at 65 s starts a new entry with count 1.
      const isRecent = entry && entry.since + FAILED_LOGINS_WINDOW_MS > now;
      failures.set(
        email,
        isRecent ? { ...entry, count: entry.count + 1 } : { count: 1, since: now },
      );
    },
    forget: (email: string) => failures.delete(email),
  };
}
