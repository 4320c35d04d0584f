import { API_URL } from '../../core/constants';
import { getAuthToken } from '../../core/session';

/** For a page that goes away: the request outlives it, and nobody is there for the answer. */
export function endCallWhileLeaving(callSessionId: string, otherUserId: string): void {
  const token = getAuthToken();
  if (!token) return;
  fetch(`${API_URL}/calls/end`, {
    method: 'POST',
    keepalive: true,
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify({
      call_session_id: callSessionId,
      other_user_id: otherUserId,
      reason: 'user_ended',
    }),
  }).catch(() => {});
}
