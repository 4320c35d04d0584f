import { requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';

/** For a page that goes away: the request outlives it, and nobody is there for the answer. */
export function endCallWhileLeaving(callSessionId: string, otherUserId: string): void {
  if (!getAuthToken()) return;
  requestService('/calls/end', {
    method: 'POST',
    keepalive: true,
    body: {
      call_session_id: callSessionId,
      other_user_id: otherUserId,
      reason: 'user_ended',
    },
  }).catch(() => {});
}
