/*
 * Listens for the end of group calls on the messaging socket and passes the reason on when the
 * event is about this screen's call. The listener is added once per mount; the effect event lets
 * it see the latest ids and callback all the same.
 */
import { useEffect, useEffectEvent } from 'react';
import { logger } from '../../core/log';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';

type EndedCall = MessagingEvents['group_call_ended'];

/** Tells when the call that a screen is about has ended. */
export function useGroupCallEnded(
  callSessionId: string | undefined,
  groupId: string | undefined,
  onEnded: (reason: unknown) => void,
): void {
  const heed = useEffectEvent((event: EndedCall) => {
    if (!matchesGroupCallEvent(event, callSessionId, groupId)) return;
    logger.call.log('[GroupCall] La llamada ha terminado:', event.reason);
    onEnded(event.reason);
  });
  useEffect(
    () =>
      addListeners<MessagingEvents>(messagingSocketService, {
        group_call_ended: (event) => heed(event),
      }),
    [],
  );
}

export function matchesGroupCallEvent(
  event: EndedCall,
  callSessionId: string | undefined,
  groupId: string | undefined,
): boolean {
  if (event.call_session_id) return event.call_session_id === callSessionId;
  // Reached only when the event names no session, as a session id decides alone, even within the
  // same group. Without the Boolean check, two missing group ids would count as equal.
  return Boolean(groupId) && event.group_id === groupId;
}
