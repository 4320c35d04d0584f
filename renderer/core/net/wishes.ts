import { wait } from '../helpers';
import { sessionSignal } from '../session/sessionSignal';
import { GOODBYE, type RequestOptions } from './apiResult';

/** Goes on to the request client: an older wish is not repeated once there is a newer one. */
export type WishOptions = Pick<RequestOptions, 'repeatUntil' | 'retry' | 'timeout' | 'keepalive'>;

interface Wish {
  send(options: WishOptions): unknown;
  /** Something newer is wished for. */
  overtaken: AbortController;
  /** The service has answered, or there is nothing to send any more. */
  end: Promise<unknown>;
}

/** By what they are about, those that the service hasn't answered. */
const newest = new Map<string, Wish>();
let session: AbortSignal | undefined;

window.addEventListener('pagehide', () => void sendAllNow());
window.addEventListener('quitting', (event) => {
  (event as Event & { waitUntil(work: Promise<unknown>): void }).waitUntil(sendAllNow());
});

/**
 * Sends what the person has chosen, such as the time of one meeting, and answers nothing when they
 * have chosen anew meanwhile. Wishes about the same field go one after the other, and of those that
 * wait only the newest; what still waits when the page goes, or the person signs out, is sent then.
 * With `quietMs` a wish is sent once none has followed for so long: for keys that are held down.
 */
export async function wish<Answer>(
  field: string,
  send: (options: WishOptions) => Promise<Answer>,
  { quietMs = 0 } = {},
): Promise<Answer | undefined> {
  watchSession();
  const before = newest.get(field);
  before?.overtaken.abort();
  const overtaken = new AbortController();
  const options = { repeatUntil: overtaken.signal };
  const isNewest = () => newest.get(field) === own;

  const sendInTurn = async () => {
    await before?.end;
    if (quietMs > 0) await wait(quietMs, overtaken.signal);
    return isNewest() ? send(options) : undefined;
  };
  const own: Wish = { send, overtaken, end: Promise.resolve() };
  newest.set(field, own);
  const answered = before || quietMs > 0 ? sendInTurn() : send(options);
  own.end = answered.catch(() => {});
  try {
    const answer = await answered;
    return isNewest() ? answer : undefined;
  } finally {
    if (isNewest()) newest.delete(field);
  }
}

/** Also what is under way: the engine drops it with the page. */
async function sendAllNow(): Promise<void> {
  const wishes = [...newest.values()];
  newest.clear();
  for (const { overtaken } of wishes) overtaken.abort();
  await Promise.allSettled(wishes.map(({ send }) => send(GOODBYE)));
}

/** Sent in the name of who leaves: the next person's would be another's wish. */
function watchSession(): void {
  if (session === sessionSignal()) return;
  session = sessionSignal();
  session.addEventListener('abort', () => void sendAllNow(), { once: true });
}
