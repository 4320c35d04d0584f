import { learnServiceClock } from '../times';
import { isTrustedHost } from './addresses';

const TIMEOUT_MS = 30_000;
const STATUSES_WITHOUT_BODY = [204, 205, 304];

type Options = Omit<RequestInit, 'signal'>;

/** The page's own, unless a caller brings others. */
export interface RequestMeans {
  hacerFetch?: typeof fetch;
  programar?: (run: () => void, delayMs: number) => unknown;
  cancelar?: (timer: never) => void;
}

/**
 * One request that is given up when its answer has not been read in time. Rejects then, and when the
 * network fails; any answer of the service, also a refusal, is an answer.
 */
export async function fetchWithTimeout<Result>(
  address: string,
  options: Options,
  readAnswer: (answer: Response) => Result | Promise<Result>,
  timeoutMs = TIMEOUT_MS,
  { hacerFetch = fetch, programar = setTimeout, cancelar = clearTimeout }: RequestMeans = {},
): Promise<Result> {
  const controller = new AbortController();
  const giveUp = () => controller.abort(new DOMException('The request timed out', 'TimeoutError'));
  const timer = programar(giveUp, timeoutMs);
  const { signal } = controller;
  try {
    const askedAt = Date.now();
    // What comes is private, and the engine's own copies would lie open on the disk.
    const answer = await hacerFetch(address, { cache: 'no-store', ...options, signal });
    if (isTrustedHost(address)) {
      await refuseForeignPage(answer);
      readServiceClock(answer, askedAt);
    }
    return await readAnswer(answer);
  } finally {
    cancelar(timer as never);
  }
}

/** The whole answer in time: for all that is no file. */
export function timedFetch(
  address: string,
  options: Options = {},
  timeoutMs?: number,
): Promise<Response> {
  return fetchWithTimeout(address, options, readWhole, timeoutMs);
}

/** Only the beginning of the answer in time: a large file may take as long as its pieces come. */
export function fetchFile(
  address: string,
  options: Options = {},
  timeoutMs?: number,
): Promise<Response> {
  return fetchWithTimeout(address, options, (answer) => answer, timeoutMs);
}

/**
 * A gateway, or a company's filter, refuses with a page of its own what was meant for the service. That has said
 * nothing then, least of all that the session is over.
 */
async function refuseForeignPage(answer: Response): Promise<void> {
  if (answer.status !== 401 && answer.status !== 403) return;
  const text = await answer.clone().text();
  if (/^\s*</.test(text)) throw new Error(`Somebody else answered with ${answer.status}`);
}

/** Not from files: somebody on the way may keep copies of them, each with the time of its making. */
function readServiceClock({ headers }: Response, askedAt: number): void {
  if (!headers.get('Content-Type')?.includes('json')) return;
  learnServiceClock(Date.parse(headers.get('Date') ?? ''), askedAt);
}

async function readWhole(answer: Response): Promise<Response> {
  const body = await answer.blob();
  return new Response(STATUSES_WITHOUT_BODY.includes(answer.status) ? null : body, answer);
}
