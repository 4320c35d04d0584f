import { type CallAnswer, callService } from './callService';

export const STILL_IN_A_CALL = 'already have an active call';

/**
 * The service may still hold a call that nobody has ended: it is ended, and the new one asked for once
 * more, unless it is no longer wanted by then.
 */
export async function replaceOldCall<Answer extends CallAnswer<unknown>>(
  request: () => Promise<Answer>,
  isWanted: () => boolean,
): Promise<Answer> {
  const answer = await request();
  if (answer.success || !answer.error.includes(STILL_IN_A_CALL)) return answer;
  const { success } = await callService.endActiveCall();
  return success && isWanted() ? request() : answer;
}
