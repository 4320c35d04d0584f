import { requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';

/** For a page that goes away: the request outlives it, and nobody is there for the answer. */
export function endCallWhileLeaving(callSessionId: string, otherUserId: string): void {
  post('/calls/end', {
    call_session_id: callSessionId,
    other_user_id: otherUserId,
    reason: 'user_ended',
  });
}

export function endVideoCallWhileLeaving(callSessionId: string): void {
  post('/calls/end', { call_session_id: callSessionId, reason: 'user_hangup' });
}

/** For a call that was placed, but has no id yet. */
export function endActiveCallWhileLeaving(): void {
  post('/calls/end-active', {});
}

/** A group's call goes on without this person. */
export function leaveGroupCallWhileLeaving(callSessionId: string): void {
  post('/calls/group/leave', { call_session_id: callSessionId });
}

function post(path: string, body: object): void {
  if (!getAuthToken()) return;
  requestService(path, { method: 'POST', keepalive: true, body }).catch(() => {});
}
