// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { API_URL } from '../constants';
import { learnServiceClock, serviceNow } from '../times';
import { fetchFile, timedFetch } from './timedFetch';

const fetching = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  // Each answer begins at once, and never ends.
  fetching.mockImplementation(async (_address: string, { signal }: { signal: AbortSignal }) => {
    const start = (body: ReadableStreamDefaultController) =>
      signal.addEventListener('abort', () => body.error(signal.reason));
    return new Response(new ReadableStream({ start }));
  });
  vi.stubGlobal('fetch', fetching);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('gives up on an answer that begins and does not end, unless it is a file', async () => {
  const failure = expect(timedFetch('https://a', {}, 500)).rejects.toThrow('timed out');
  await vi.advanceTimersByTimeAsync(500);
  await failure;
  expect((await fetchFile('https://a', {}, 500)).ok).toBe(true);
  expect(vi.getTimerCount()).toBe(0);
});

it('leaves no copy with the engine', async () => {
  await fetchFile('https://a');
  expect(fetching).toHaveBeenLastCalledWith(
    'https://a',
    expect.objectContaining({ cache: 'no-store' }),
  );
});

it('learns the time from what the service answers, and not from copies or others', async () => {
  vi.stubGlobal('localStorage', { setItem: vi.fn() });
  const [now, time] = [Date.now(), Date.now() + 2 * 24 * 3_600_000];
  const answer = (type: string) => async () =>
    new Response('{}', { headers: { Date: new Date(time).toUTCString(), 'Content-Type': type } });
  fetching.mockImplementation(answer('application/json; charset=utf-8'));
  await timedFetch('https://elsewhere.example/api');
  fetching.mockImplementationOnce(answer('image/png'));
  await timedFetch(API_URL);
  expect(serviceNow()).toBe(now);
  await timedFetch(API_URL);
  expect(Math.abs(serviceNow() - time)).toBeLessThan(1000);
  learnServiceClock(now);
});

it.each([
  [403, '<!doctype html><h1>Blocked by your company</h1>', API_URL, false],
  [401, ' <html>', API_URL, false],
  [401, '', API_URL, true],
  [403, 'INVALID_TOKEN', API_URL, true],
  [500, '<html>', API_URL, true],
  [401, '<html>', 'https://elsewhere.example', true],
])('takes a refusal (%i "%s") for an answer of %s: %s', async (status, body, address, isAnswer) => {
  fetching.mockResolvedValue(new Response(body, { status }));
  const answer = timedFetch(address);
  if (!isAnswer) return expect(answer).rejects.toThrow(`${status}`);
  expect([(await answer).status, await (await answer).text()]).toEqual([status, body]);
});
