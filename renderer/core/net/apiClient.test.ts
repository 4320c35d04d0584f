// @vitest-environment node
import i18next from 'i18next';
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  clearAuthToken,
  markTokenRestored,
  setAuthToken,
  setSocketGuestToken,
} from '../session/tokenSlot';
import { startLoopbackServer } from '../testing/loopbackServer.mjs';
import { hasAnswer } from './apiResult';

type Answer = Parameters<typeof startLoopbackServer>[0];

/**
 * Each test puts its own function here. The server below looks the variable up anew at each
 * request; handed over directly, this first function would stay for good.
 */
let answer: Answer = () => ({});
const service = await startLoopbackServer((request) => answer(request));
const stranger = await startLoopbackServer(({ path }) => ({
  status: path === '/refused' ? 401 : 200,
}));
const settings = { apiOrigin: service.origin, identityProvider: {}, sites: {} };
// All that the client needs of a page.
vi.stubGlobal('window', new EventTarget());
vi.stubGlobal('document', { querySelector: () => ({ content: JSON.stringify(settings) }) });
/**
 * Loaded at run time because static imports run before the other code of a module: whatever reads
 * the page while loading would find neither `window` nor `document`.
 */
const { apiClient } = await import('./apiClient');

/**
 * Replaces only the first pause: `prepare` takes the other values from the default policy, so
 * there are still 3 repeats.
 */
const AT_ONCE = { baseDelay: 1 };

/**
 * Counts the events by which `reportRefusal` tells the window. The listener stays for all tests,
 * so the count is cleared after each one.
 */
const refusals = vi.fn();
window.addEventListener('auth:invalid', refusals);

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});

// The list of requests is emptied in place, because the server goes on adding to that same array.
// `answer` is not reset, so a test sets its own first.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  refusals.mockClear();
  clearAuthToken();
  service.requests.length = 0;
});

afterAll(() => Promise.all([service.close(), stranger.close()]));

/** Answers the first requests one after the other, and all later ones like the last. */
function answerInTurn(...answers: ReturnType<Answer>[]): void {
  // With two answers the index goes 0, 1, 1 and so on. Called without answers it would be -1, and
  // the empty reply steps in.
  let turn = 0;
  answer = () => answers[Math.min(turn++, answers.length - 1)] ?? {};
}

it('asks for words in the language of the screens', async () => {
  await i18next.init({ lng: 'fr' });
  answerInTurn({});
  // Without `requireAuth: false` the request would first wait for the session's token, which
  // nothing has given back yet.
  await apiClient.post('/auth/login', {}, { requireAuth: false });
  expect(service.requests[0]?.headers['accept-language']).toBe('fr');
});

describe('the session token', () => {
  it('is waited for while the window gets back its session', async () => {
    answerInTurn({ body: '{"id": 7}' });
    // Not awaited yet: the request still waits for the token that the next two lines bring. It is
    // read after the wait, so the header carries "restored".
    const waiting = apiClient.get('/users/me');
    setAuthToken('restored');
    markTokenRestored();
    expect(await waiting).toEqual({ success: true, status: 200, data: { id: 7 } });
    expect(service.requests).toMatchObject([
      { method: 'GET', path: '/api/users/me', headers: { authorization: 'Bearer restored' } },
    ]);
  });

  it('goes to the service alone, and only where it is wanted', async () => {
    answerInTurn({ body: '{}' });
    setAuthToken('secret');
    await apiClient.get(`${stranger.origin}/picture`);
    // A whole address of the service gets the token too, but no `/api` in front, unlike the path
    // in the next request.
    await apiClient.get(`${service.origin}/get-config`);
    await apiClient.post('/auth/login', { email: 'ana' }, { requireAuth: false });
    expect(stranger.requests[0]?.headers.authorization).toBeUndefined();
    expect(service.requests).toMatchObject([
      { path: '/get-config', headers: { authorization: 'Bearer secret' } },
      { method: 'POST', path: '/api/auth/login', body: '{"email":"ana"}' },
    ]);
    expect(service.requests[1]?.headers.authorization).toBeUndefined();
  });

  it('has a place for the pass of a guest, whose refusal ends no session', async () => {
    answerInTurn({ status: 401, body: '{}' });
    setSocketGuestToken('pass');
    // There is no session token here, so `getRequestToken` falls back to the pass. On the 401
    // `reportRefusal` compares "pass" with null and stays silent.
    await apiClient.post('/scheduled-meetings/m1/guest-language', {});
    setSocketGuestToken();
    expect(service.requests[0]?.headers.authorization).toBe('Bearer pass');
    expect(refusals).not.toHaveBeenCalled();
  });
});

describe('a refused session', () => {
  it.each([
    ['tells the window', {}, 1],
    ['is a matter of the request where a 401 means a wrong password', { on401: 'resource' }, 0],
  ] as const)('%s', async (_name, options, told) => {
    setAuthToken('old');
    answerInTurn({ status: 401, body: '{"error": "INVALID_TOKEN"}' });
    expect(await apiClient.get('/contacts', options)).toEqual({
      success: false,
      status: 401,
      data: { error: 'INVALID_TOKEN' },
      error: 'INVALID_TOKEN',
    });
    expect(refusals).toHaveBeenCalledTimes(told);
    expect(service.requests).toHaveLength(1);
  });

  it('is none where a gateway on the way refuses with a page of its own', async () => {
    setAuthToken('good');
    answerInTurn({ status: 401, body: '<!doctype html><title>Company filter</title>' });
    const answer = await apiClient.get('/contacts', { retry: false });
    expect([answer.status, hasAnswer(answer)]).toEqual([0, false]);
    expect(refusals).not.toHaveBeenCalled();
  });

  it.each([
    ['when somebody has signed in again since', '/contacts', 'old'],
    ['when there was none to refuse', '/contacts', null],
    ['on another host', `${stranger.origin}/refused`, 'new'],
  ])('says nothing about the present one %s', async (_name, url, tokenBefore) => {
    setAuthToken(tokenBefore);
    // Signs in while the answer is under way: the request went out with "old" or with no token,
    // and `reportRefusal` now finds "new". The other host doesn't call this; there `endsSession`
    // is false already.
    answer = () => {
      setAuthToken('new');
      return { status: 401 };
    };
    expect(await apiClient.get(url)).toMatchObject({ status: 401 });
    expect(refusals).not.toHaveBeenCalled();
  });
});

describe('a failed attempt', () => {
  // Four attempts are the first and 3 repeats. A 503 is final only with `success: false` and a
  // text in `error`.
  it.each([
    ['an error of the service', 4, { status: 503 }],
    ['no answer', 4, 'hang up'],
    [
      'a refusal that the service means',
      1,
      { status: 503, body: '{"success":false,"error":"NO"}' },
    ],
    ['too many requests', 1, { status: 429 }],
    ['a missing thing', 1, { status: 404 }],
  ] as const)('after %s makes %d in all', async (_name, attempts, reply) => {
    answerInTurn(reply);
    const result = await apiClient.get('/x', { retry: AT_ONCE });
    expect(result.success).toBe(false);
    expect(result.status).toBe(reply === 'hang up' ? 0 : reply.status);
    expect(service.requests).toHaveLength(attempts);
  });

  it('is followed by others after about 1, 2 and 4 seconds', async () => {
    // Only these are faked, so that the real network goes on while the pauses pass in steps.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    const arrivals: number[] = [];
    answer = () => {
      arrivals.push(Date.now());
      return arrivals.length < 4 ? { status: 500 } : { body: '"back"' };
    };
    let result: unknown;
    void apiClient.get('/x').then((settled) => {
      result = settled;
    });
    while (!result) await vi.advanceTimersByTimeAsync(5);
    expect(result).toEqual({ success: true, status: 200, data: 'back' });
    const waits = arrivals.slice(1).map((time, index) => time - (arrivals[index] ?? 0));
    // A pause may differ by a quarter, and the fake clock runs on while a request is really under
    // way. The first wait must lie between 745 and 1650 ms.
    [1000, 2000, 4000].forEach((expected, index) => {
      expect(waits[index]).toBeGreaterThan(expected * 0.75 - 5);
      expect(waits[index]).toBeLessThan(expected * 1.25 + 400);
    });
  });

  it('is the last once nobody wants it any more, also during the pause after it', async () => {
    answerInTurn({ status: 500 });
    const wanted = new AbortController();
    const result = apiClient.patch('/x', {}, { repeatUntil: wanted.signal });
    // A 500 without a body logs only an error, so the first warning is the one just before the
    // pause.
    await vi.waitFor(() => expect(console.warn).toHaveBeenCalled());
    wanted.abort();
    expect(await result).toMatchObject({ success: false, status: 500 });
    expect(service.requests).toHaveLength(1);
  });

  it('keeps the status of the one before when the network goes, but not after a time-out', async () => {
    answerInTurn({ status: 502 }, 'hang up');
    const once = { retry: { maxRetries: 1, baseDelay: 1 } };
    // The second attempt gets 502 as `statusBefore` and keeps it when the connection breaks; a
    // time-out gives 0 instead.
    expect(await apiClient.get('/x', once)).toMatchObject({ success: false, status: 502 });
    answerInTurn({ status: 502 }, 'silence');
    const late = await apiClient.get('/x', { ...once, timeout: 200 });
    expect(late).toEqual({ success: false, status: 0, error: 'The request timed out' });
  });
});

// An answer without usable JSON has `data: null` and not a missing field, so `hasAnswer` holds. Of
// two texts in a refusal, `message` goes before `error`.
it.each([
  ['an empty body', { status: 204 }, { success: true, status: 204, data: null }],
  ['a body that is no JSON', { body: '<html>' }, { success: true, status: 200, data: null }],
  [
    'a refusal in words',
    { status: 400, body: '{"error":"BAD","message":"Not so"}' },
    { error: 'Not so' },
  ],
  ['a refusal without words', { status: 418 }, { error: 'HTTP 418', data: null }],
])('reads %s', async (_name, reply, expected) => {
  answerInTurn(reply);
  expect(await apiClient.delete('/x')).toMatchObject(expected);
});
