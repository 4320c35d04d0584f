/*
 * Plays both sides of a browser sign-in. The authorization page takes an address and sends the
 * browser back with a code, the token call swaps that code for a signed ID token, and
 * `readIdToken` later turns the token into an identity. Codes live in a map inside the provider
 * object, so granting and exchanging must go through the same object. ID tokens are not stored;
 * they depend only on the signing key.
 */
import { createHash, randomBytes } from 'node:crypto';
import { type Answer, ok, type Router, refuse, showPage } from '../http';
import { readToken, signToken } from './tokens';

/** The only application that the provider knows; it is a desktop program and so has no secret. */
export const IDENTITY_CLIENT_ID = 'tavio-desktop';
export const AUTHORIZATION_PATH = '/identity/authorize';
export const TOKEN_PATH = '/identity/token';

const CODE_LIFETIME_MS = 5 * 60_000;
const ID_TOKEN_LIFETIME_SECONDS = 3600;

/** What the application sent along when it opened the browser. */
interface Request {
  clientId: string;
  redirectUri: string;
  state: string;
  codeChallenge: string;
}

interface Grant extends Request {
  email: string;
  name: string;
  expiresAt: number;
}

interface Identity {
  subject: string;
  email: string;
  name: string | null;
}

export type IdentityProvider = ReturnType<typeof createIdentityProvider>;

/**
 * Stands in for the provider of the sign-in with Google: the authorization-code grant with PKCE,
 * for whatever address the person types.
 */
export function createIdentityProvider(signingKey: Buffer) {
  const grants = new Map<string, Grant>();
  return {
    grant(request: Request, email: string, name: string): string {
      const code = randomBytes(24).toString('base64url');
      grants.set(code, { ...request, email, name, expiresAt: Date.now() + CODE_LIFETIME_MS });
      return code;
    },

    /** Each code can be exchanged once, whatever comes of it. */
    exchange(form: FormData): Answer {
      const field = (name: string) => String(form.get(name) ?? '');
      const grant = grants.get(field('code'));
      // Removed before anything is checked and with no await after the lookup, so two exchanges
      // can never both find the same code.
      grants.delete(field('code'));
      // Proves that the caller is the program that began the sign-in: the verifier's digest must
      // equal the challenge sent at the start, in unpadded base64url.
      const challenge = createHash('sha256').update(field('code_verifier')).digest('base64url');
      const fits =
        grant !== undefined &&
        grant.expiresAt > Date.now() &&
        field('grant_type') === 'authorization_code' &&
        grant.clientId === field('client_id') &&
        grant.redirectUri === field('redirect_uri') &&
        grant.codeChallenge === challenge;
      if (!fits) {
        return refuse(400, 'invalid_grant', { error_description: 'The code is not valid.' });
      }
      // Token times are in whole seconds, while grants expire in milliseconds.
      const now = Math.floor(Date.now() / 1000);
      return ok({
        token_type: 'Bearer',
        id_token: signToken(signingKey, {
          aud: grant.clientId,
          sub: createHash('sha256').update(grant.email.toLowerCase()).digest('hex'),
          email: grant.email,
          name: grant.name,
          iat: now,
          exp: now + ID_TOKEN_LIFETIME_SECONDS,
        }),
      });
    },

    readIdToken(token: string): Identity | null {
      const claims = readToken(signingKey, token);
      // An unreadable token fails on `aud`. A missing `exp` becomes NaN, which is never greater
      // than the present time, so it fails too.
      const isValid = claims?.aud === IDENTITY_CLIENT_ID && Number(claims.exp) > Date.now() / 1000;
      if (!isValid) return null;
      return {
        subject: String(claims.sub),
        email: String(claims.email),
        name: claims.name ? String(claims.name) : null,
      };
    },
  };
}

export function addIdentityCalls(router: Router, provider: IdentityProvider): void {
  router.open('GET', AUTHORIZATION_PATH, ({ query }) => {
    const request = readRequest(query);
    return request ? showChoice(query) : refuse(400, 'invalid_request');
  });

  router.open('POST', AUTHORIZATION_PATH, async ({ query, readForm }) => {
    // The form's address repeats the whole query, so the request is read and checked anew here and
    // nothing is kept between page and answer.
    const request = readRequest(query);
    if (!request) return refuse(400, 'invalid_request');
    const form = await readForm();
    const email = String(form.get('email') ?? '').trim();
    const back = new URL(request.redirectUri);
    // The state goes back unchanged on refusal as well, so that the program can match either
    // outcome to its request.
    back.searchParams.set('state', request.state);
    if (form.get('answer') !== 'continue') back.searchParams.set('error', 'access_denied');
    else {
      const code = provider.grant(request, email, String(form.get('name') ?? '').trim());
      back.searchParams.set('code', code);
    }
    // Status 303 makes the browser fetch the new address with GET instead of posting the form
    // again.
    return { status: 303, headers: { Location: back.href } };
  });

  router.open('POST', TOKEN_PATH, async ({ readForm }) => provider.exchange(await readForm()));
}

/** Answers only to a program on this computer: a code must never travel to another site. */
function readRequest(query: URLSearchParams): Request | null {
  const redirectUri = query.get('redirect_uri') ?? '';
  const isValid =
    query.get('client_id') === IDENTITY_CLIENT_ID &&
    query.get('response_type') === 'code' &&
    query.get('code_challenge_method') === 'S256' &&
    /^http:\/\/127\.0\.0\.1:\d+\/?$/.test(redirectUri);
  if (!isValid) return null;
  // A missing challenge becomes an empty string. No digest equals that, so a code from such a
  // request can never be exchanged.
  return {
    clientId: IDENTITY_CLIENT_ID,
    redirectUri,
    state: query.get('state') ?? '',
    codeChallenge: query.get('code_challenge') ?? '',
  };
}

function showChoice(query: URLSearchParams): Answer {
  // Ampersands are replaced first; the other way round, the one in `&quot;` would be escaped
  // again.
  const action = `${AUTHORIZATION_PATH}?${query}`.replace(/&/g, '&amp;').replace(/"/g, '&quot;');
  return showPage('Choose an account', [
    '<p>This page stands in for the identity provider. Any address will do.</p>',
    `<form method="post" action="${action}">`,
    '<label>E-mail <input name="email" type="email" required autofocus></label>',
    '<label>Name <input name="name"></label>',
    '<button name="answer" value="continue">Continue</button>',
    '<button name="answer" value="cancel" formnovalidate>Cancel</button>',
    '</form>',
  ]);
}
