import { wait } from '../../core/helpers';
import { type ApiResult, apiClient, GOODBYE, hasAnswer, requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';
import { createWindowNews } from '../../core/windowNews';

/** That the person has left a call, or declined it. */
export interface LastWord {
  path: '/calls/end' | '/calls/reject' | '/calls/group/leave';
  body: { call_session_id: string; other_user_id?: string; caller_id?: string; reason?: string };
}

type Message = { word: LastWord } | { settled: string };

/** The main window lives on when a call's own window closes. */
const { tell: tellMainWindow, follow: followAllWindows } =
  createWindowNews<Message>('last-words-of-calls');
const FIRST_PAUSE_MS = 1500;
const LONGEST_PAUSE_MS = 5000;

/** Says it once; the main window goes on until the service has heard, or somebody would wait for nobody. */
export async function sayLastWord(word: LastWord): Promise<ApiResult> {
  tellMainWindow({ word });
  const result = await apiClient.post(word.path, word.body, GOODBYE);
  if (isHeard(result)) settleLastWord(word.body.call_session_id);
  return result;
}

/** For a page that goes away: the request outlives it, and nobody is there for the answer. */
export function sayLastWordWhileLeaving({ path, body }: LastWord): void {
  if (!getAuthToken()) return;
  tellMainWindow({ word: { path, body } });
  requestService(path, { method: 'POST', keepalive: true, body }).catch(() => {});
}

/** Also for who joins that call again: a late word would put them out. */
export function settleLastWord(callSessionId: string): void {
  tellMainWindow({ settled: callSessionId });
}

/** In the main window, as long as somebody is signed in. Answers how to stop. */
export function repeatLastWords(): () => void {
  const unheard = new Map<string, LastWord>();
  const repeat = async (callSessionId: string) => {
    let pauseMs = FIRST_PAUSE_MS;
    for (;;) {
      await wait(pauseMs);
      const word = unheard.get(callSessionId);
      if (!word) return;
      if (isHeard(await apiClient.post(word.path, word.body, GOODBYE))) break;
      pauseMs = Math.min(pauseMs * 1.5, LONGEST_PAUSE_MS);
    }
    unheard.delete(callSessionId);
  };
  const stopFollowing = followAllWindows((message) => {
    if ('settled' in message) {
      unheard.delete(message.settled);
      return;
    }
    const { call_session_id: callSessionId } = message.word.body;
    const isRepeated = unheard.has(callSessionId);
    unheard.set(callSessionId, message.word);
    if (!isRepeated) void repeat(callSessionId);
  });
  return () => {
    stopFollowing();
    unheard.clear();
  };
}

/** A refusal is an answer, too: the call is over, or never was. */
function isHeard(result: ApiResult): boolean {
  return hasAnswer(result) && result.status < 500;
}
