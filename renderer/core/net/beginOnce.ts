import { withinTime } from '../helpers';
import { sessionSignal } from '../session/sessionSignal';

/** Nobody waits longer to read whether it worked. */
const LOOK_MS = 10_000;
/** What is begun anew later is meant to be a second one. */
const SAME_WISH_MS = 10 * 60_000;

type Find = () => Promise<unknown>;

/** By what was begun without an answer, how to find it. */
const lost = new Map<string, { find: Find; begunAt: number }>();
let session: AbortSignal | undefined;

/**
 * For what must happen once and has no key under which it could be repeated, such as a new meeting.
 * `begin` answers with `unanswered` when nobody knows whether it has happened: then `find` asks the
 * service what it has, before anybody reads that it failed, and again before the same is begun anew.
 * It must leave out what was there before.
 */
export async function beginOnce<Result>(
  what: string,
  begin: () => Promise<Result & { success: boolean; unanswered?: boolean }>,
  find: () => Promise<NoInfer<Result> | undefined>,
): Promise<Result> {
  forgetOfOthers();
  const before = lost.get(what);
  if (before && Date.now() - before.begunAt < SAME_WISH_MS) {
    const found = await lookFor(what, before.find as typeof find);
    if (found) return found;
  }
  const result = await begin();
  // A refusal says nothing about what was begun before.
  if (result.success) lost.delete(what);
  if (!result.unanswered) return result;
  // The first look knows best what was there before.
  if (!lost.has(what)) lost.set(what, { find, begunAt: Date.now() });
  return (await lookFor(what, find)) ?? result;
}

async function lookFor<Result>(
  what: string,
  find: () => Promise<Result | undefined>,
): Promise<Result | undefined> {
  const found = await withinTime(find(), LOOK_MS).catch(() => undefined);
  if (found) lost.delete(what);
  return found;
}

function forgetOfOthers(): void {
  if (session === sessionSignal()) return;
  session = sessionSignal();
  lost.clear();
}
