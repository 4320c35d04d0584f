import { requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';
import { sayLastWordWhileLeaving } from './lastWords';

export function endCallWhileLeaving(callSessionId: string, otherUserId: string): void {
  sayLastWordWhileLeaving({
    path: '/calls/end',
    body: { call_session_id: callSessionId, other_user_id: otherUserId, reason: 'user_ended' },
  });
}

export function endVideoCallWhileLeaving(callSessionId: string): void {
  const body = { call_session_id: callSessionId, reason: 'user_hangup' };
  sayLastWordWhileLeaving({ path: '/calls/end', body });
}

/** A group's call goes on without this person. */
export function leaveGroupCallWhileLeaving(callSessionId: string): void {
  sayLastWordWhileLeaving({
    path: '/calls/group/leave',
    body: { call_session_id: callSessionId },
  });
}

/** For a call that was placed, but has no id yet: the main window looks after it. */
export function endActiveCallWhileLeaving(): void {
  if (!getAuthToken()) return;
  const request = { method: 'POST', keepalive: true, body: {} } as const;
  requestService('/calls/end-active', request).catch(() => {});
}
