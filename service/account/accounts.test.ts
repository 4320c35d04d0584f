import { createHash, randomBytes } from 'node:crypto';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { next, startTestService, type TestService, type TestUser, textMessage } from '../testing';
import type { Letter } from './accountDeletion';
import { AUTHORIZATION_PATH, IDENTITY_CLIENT_ID, TOKEN_PATH } from './identityProvider';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.close());

const consents = { accept_terms: true, accept_privacy: true };
const register = (email: string, more: object = consents) =>
  service.request('POST', '/api/auth/register', {
    body: { email, password: 'Segura-1234', deviceId: 'd1', ...more },
  });

describe('signing up and in', () => {
  it('leads from the consents to a complete account that outlives a restart', async () => {
    const refused = await register('ana@example.org', { accept_terms: true });
    expect(refused).toMatchObject({
      status: 400,
      body: { error: 'CONSENT_REQUIRED', missing: ['privacy'] },
    });

    const { body } = await register('ana@example.org');
    expect(body.user).toMatchObject({ email: 'ana@example.org', needs: { username: true } });
    const named = await service.request('POST', '/api/auth/username', {
      token: body.token,
      body: { username: 'ana' },
    });
    const profile = { preferred_language: 'fr', voice_gender: 'female', display_name: 'Ana' };
    await service.request('PATCH', '/api/users/profile', {
      token: named.body.token,
      body: profile,
    });

    await service.restart();
    const login = await service.request('POST', '/api/auth/login', {
      body: { email: 'ANA@example.org', password: 'Segura-1234', deviceId: 'd2' },
    });
    expect(login.body.user).toMatchObject({
      ...profile,
      username: 'ana',
      is_verified: true,
      needs: { email_verification: false, username: false },
    });
    const validated = await service.request('POST', '/api/auth/validate-token', {
      token: named.body.token,
      body: {},
    });
    expect(validated.body.user).toEqual(login.body.user);
  });

  it.each([
    ['an address without a domain', 'ana', 'INVALID_EMAIL'],
    ['a domain that takes no mail', 'ana@nowhere.invalid', 'BAD_EMAIL_DOMAIN'],
    ['an address that has an account', 'taken@example.org', 'EMAIL_TAKEN'],
  ])('refuses %s', async (_what, email, error) => {
    await register('taken@example.org');
    expect((await register(email)).body.error).toBe(error);
  });

  it('gives a name to one account only', async () => {
    const first = await service.signUp('berta');
    const { body } = await register('other@example.org');
    const free = () => service.request('GET', '/api/auth/check-username/Berta');
    expect((await free()).body).toEqual({ available: false });
    const taken = await service.request('POST', '/api/auth/username', {
      token: body.token,
      body: { username: 'BERTA' },
    });
    expect(taken).toMatchObject({ status: 409, body: { error: 'USERNAME_TAKEN' } });
    await service.request('POST', '/api/auth/username', {
      token: first.token,
      body: { username: 'berta2' },
    });
    expect((await free()).body).toEqual({ available: true });
  });

  it('slows down whoever tries passwords', async () => {
    const user = await service.signUp('carla');
    const login = (password: string, email = user.email) =>
      service.request('POST', '/api/auth/login', { body: { email, password } });
    const answers = [(await login('wrong', user.email.toUpperCase())).status];
    for (let attempt = 1; attempt < 10; attempt++) answers.push((await login('wrong')).status);
    expect(new Set(answers)).toEqual(new Set([401]));
    const slowed = await login(user.password);
    expect(slowed.status).toBe(429);
    expect(slowed.body.retry_after).toBeGreaterThan(0);
  });
});

describe('sessions', () => {
  it('closes the oldest device when a fifth one signs in, and its connections with it', async () => {
    const user = await service.signUp('diana');
    const socket = service.connect('/', user.token);
    await next(socket, 'connect');
    const disconnected = next(socket, 'disconnect');
    const login = (deviceId: string) =>
      service.request('POST', '/api/auth/login', {
        body: { email: user.email, password: user.password, deviceId, deviceName: deviceId },
      });
    for (const device of ['d2', 'd3', 'd4', 'd4']) {
      expect((await login(device)).body.closed_sessions).toEqual([]);
    }
    expect((await login('d5')).body.closed_sessions).toEqual([{ device_name: null }]);
    await disconnected;
    const refused = await service.request('GET', '/api/users/me', { token: user.token });
    expect(refused).toMatchObject({ status: 401, body: { error: 'SESSION_INVALID' } });
  });

  it('lists the devices and closes them one by one or together', async () => {
    const user = await service.signUp('dora');
    const login = async (deviceId: string) => {
      const body = { email: user.email, password: user.password, deviceId, deviceName: deviceId };
      return (await service.request('POST', '/api/auth/login', { body })).body.token;
    };
    const [second, third] = [await login('d2'), await login('d3')];
    const devices = async (token: string) =>
      (await service.request('GET', '/api/sessions', { token })).body.sessions;
    const listed = await devices(third);
    expect(listed).toMatchObject([
      { is_current: false },
      { device_name: 'd2', is_current: false, ip_address: '127.0.0.1' },
      { device_name: 'd3', is_current: true },
    ]);
    await service.request('DELETE', `/api/sessions/${listed[1].id}`, { token: third });
    expect((await service.request('GET', '/api/users/me', { token: second })).status).toBe(401);
    await service.request('POST', '/api/sessions/close-others', { token: third, body: {} });
    expect(await devices(third)).toHaveLength(1);
  });

  it('tells each kind of refused token apart, on both sockets and over REST', async () => {
    const shortLived = await startTestService({ tokenLifetimeSeconds: -1 });
    const expired = (
      await shortLived.request('POST', '/api/auth/register', {
        body: { email: 'a@example.org', password: 'Segura-1234', ...consents },
      })
    ).body.token;
    const user = await service.signUp('elena');
    await service.request('POST', '/api/auth/logout', { token: user.token, body: {} });
    const { token: closed } = await service.signUp('fatima');
    await service.request('POST', '/api/sessions/close-all', { token: closed, body: {} });
    const [header, , signature] = user.token.split('.');
    const forged = `${header}.${btoa('{"userId":"x","exp":9999999999}')}.${signature}`;

    for (const [where, token, reason] of [
      [shortLived, expired, 'TOKEN_EXPIRED'],
      [service, user.token, 'SESSION_INVALID'],
      [service, closed, 'SESSION_CLOSED'],
      [service, forged, 'INVALID_TOKEN'],
      [service, expired, 'INVALID_TOKEN'],
      [service, 'opaque', 'INVALID_TOKEN'],
    ] as const) {
      const answer = await where.request('GET', '/api/users/me', { token });
      expect(answer).toMatchObject({ status: 401, body: { error: reason } });
      for (const namespace of ['/', '/messaging'] as const) {
        const failure = await next(where.connect(namespace, token), 'connect_error');
        expect(failure.message).toBe(reason);
      }
    }
    // No text can be made of this one.
    const broken = service.connect('/', { toString: 1 } as never);
    expect((await next(broken, 'connect_error')).message).toBe('INVALID_TOKEN');
    await shortLived.close();
  });
});

it('confirms an address by itself after a while, and takes a better one meanwhile', async () => {
  const slow = await startTestService({ confirmEmailAfterMs: 60_000 });
  const { token } = await slow.signUp('flora');
  const resend = (email?: string) =>
    slow.request('POST', '/api/auth/resend-verification', { token, body: { email } });
  const isVerified = async () =>
    (await slow.request('POST', '/api/auth/validate-token', { token })).body.user.is_verified;
  expect(await isVerified()).toBe(false);
  await slow.signUp('gloria');
  expect((await resend('gloria@example.org')).body.error).toBe('EMAIL_TAKEN');
  expect((await resend('flora2@example.org')).body.already_verified).toBeUndefined();
  await slow.close();

  const user = await service.signUp('helga');
  expect(
    (await service.request('POST', '/api/auth/resend-verification', { token: user.token })).body,
  ).toEqual({ already_verified: true });
});

describe('signing in with the identity provider', () => {
  const redirectUri = 'http://127.0.0.1:4567';
  const verifier = randomBytes(64).toString('base64url');

  async function authorize(form: Record<string, string>, changes: Record<string, string> = {}) {
    const query = new URLSearchParams({
      client_id: IDENTITY_CLIENT_ID,
      redirect_uri: redirectUri,
      response_type: 'code',
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
      state: 's1',
      ...changes,
    });
    return service.request('POST', `${AUTHORIZATION_PATH}?${query}`, {
      body: new URLSearchParams(form),
    });
  }
  const exchange = (code: string | null, codeVerifier: string) =>
    service.request('POST', TOKEN_PATH, {
      body: new URLSearchParams({
        client_id: IDENTITY_CLIENT_ID,
        code: code ?? '',
        code_verifier: codeVerifier,
        grant_type: 'authorization_code',
        redirect_uri: redirectUri,
      }),
    });
  const comeBack = async (form: Record<string, string>) =>
    new URL((await authorize(form)).headers.get('location') ?? '').searchParams;

  it('makes an account once its consents are given, and finds it again', async () => {
    const back = await comeBack({ email: 'iris@example.org', name: 'Iris', answer: 'continue' });
    expect(back.get('state')).toBe('s1');
    const { body } = await exchange(back.get('code'), verifier);
    const enter = (more: object) =>
      service.request('POST', '/api/auth/google', {
        body: { id_token: body.id_token, lang: 'de', deviceId: 'd1', ...more },
      });
    expect((await enter({})).body).toMatchObject({
      error: 'CONSENT_REQUIRED',
      missing: ['terms', 'privacy'],
    });
    expect((await enter(consents)).body.created).toBe(true);
    const again = await enter({});
    expect(again.body.created).toBe(false);
    const me = await service.request('GET', '/api/users/me', { token: again.body.token });
    expect(me.body.user).toMatchObject({ display_name: 'Iris', preferred_language: 'de' });
  });

  it('exchanges a code once, and only for who asked for it', async () => {
    const form = { email: 'iris@example.org', answer: 'continue' };
    const code = (await comeBack(form)).get('code');
    expect((await exchange(code, 'another verifier')).status).toBe(400);
    expect((await exchange(code, verifier)).body.error).toBe('invalid_grant');
    expect((await comeBack({ answer: 'cancel' })).get('error')).toBe('access_denied');
    const elsewhere = await authorize(form, { redirect_uri: 'https://example.org' });
    expect(elsewhere.status).toBe(400);
    const forged = await service.request('POST', '/api/auth/google', {
      body: { id_token: 'a.b.c' },
    });
    expect(forged.body.error).toBe('BAD_GOOGLE_TOKEN');
  });
});

describe('deleting an account', () => {
  const letters: Letter[] = [];
  let mailing: TestService;
  beforeAll(async () => {
    mailing = await startTestService({ sendMail: (letter) => letters.push(letter) });
  });
  afterAll(() => mailing.close());

  async function ask({ token, password }: TestUser, body: object = { password }): Promise<string> {
    const answer = await mailing.request('POST', '/api/users/me/deletion', { token, body });
    expect(answer.body).toEqual({ expires_in_hours: 24 });
    return letters.at(-1)?.link.replace(mailing.origin, '') ?? '';
  }

  it('waits for the link of the mail, until the request is taken back', async () => {
    const user = await mailing.signUp('flora');
    const { token } = user;
    const path = '/api/users/me/deletion';
    const wrong = await mailing.request('POST', path, { token, body: { password: 'wrong' } });
    expect(wrong).toMatchObject({ status: 403, body: { error: 'BAD_PASSWORD' } });
    const first = await ask(user);
    expect(letters.at(-1)?.to).toBe(user.email);
    const pending = () => mailing.request('GET', path, { token });
    expect((await pending()).body).toMatchObject({ pending: true });
    await mailing.request('DELETE', path, { token });
    expect((await pending()).body).toEqual({ pending: false });
    expect((await mailing.request('DELETE', path, { token })).status).toBe(404);
    expect((await mailing.request('POST', first)).status).toBe(410);

    const second = await ask(user);
    expect((await mailing.request('GET', second)).status).toBe(200);
    expect((await mailing.request('GET', '/api/users/me', { token })).status).toBe(200);
  });

  it('takes everything of the person along, and frees the name and the address', async () => {
    const [user, friend] = [await mailing.signUp('greta'), await mailing.signUp('hana')];
    const add = { token: friend.token, body: { user_id: user.id } };
    await mailing.request('POST', '/api/contacts', add);
    const socket = mailing.connect('/messaging', user.token);
    await next(socket, 'connect');
    socket.emit('send_message', textMessage({ receiver_id: friend.id }, 'Hola'));
    await next(socket, 'message_sent');
    const { meeting } = await mailing.planMeeting(friend, { invite_users: [user.id] });
    socket.emit('send_message', textMessage({ meeting_id: meeting.id }, 'Hola a todos'));
    await next(socket, 'new_message');

    await mailing.planMeeting(user, { title: 'Cena', invite_users: [friend.id] });
    const friends = mailing.connect('/messaging', friend.token);
    await next(friends, 'connect');
    const cancelled = next(friends, 'meeting_cancelled');

    const body = { email: user.email, password: user.password, deviceId: 'at work' };
    const atWork = (await mailing.request('POST', '/api/auth/login', { body })).body.token;
    const closing = { token: user.token, body: {} };
    await mailing.request('POST', '/api/sessions/close-others', closing);

    const disconnected = next(socket, 'disconnect');
    expect((await mailing.request('POST', await ask(user))).status).toBe(200);
    await disconnected;
    expect(await cancelled).toMatchObject({ title: 'Cena' });
    for (const token of [user.token, atWork]) {
      const refused = await mailing.request('GET', '/api/users/me', { token });
      expect(refused).toMatchObject({ status: 401, body: { error: 'ACCOUNT_DELETED' } });
    }
    const { token } = friend;
    expect((await mailing.request('GET', '/api/contacts', { token })).body.data).toEqual([]);
    const sync = { token, body: { sync_token: '*', resource_types: ['all'] } };
    const { messages } = (await mailing.request('POST', '/api/sync', sync)).body;
    expect(messages).toMatchObject([{ text: '', is_deleted: true }]);
    const chat = `/api/messaging/meetings/${meeting.id}/messages`;
    expect((await mailing.request('GET', chat, { token })).body.messages).toEqual([]);
    const call = { token, body: { callee_id: user.id, video_enabled: true } };
    expect((await mailing.request('POST', '/api/calls/initiate', call)).status).toBe(404);
    expect((await mailing.signUp('greta')).id).not.toBe(user.id);
  });
});
