import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { namesByIdentity } from '../../../core/meetings';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../../core/sockets';
import type { CallSession, RemoteParticipant } from '../../../rooms';

/** What each person in the call is called, by identity: nobody is shown by an id. */
export function useGroupNames(
  { sessionId, participants }: CallSession,
  present: readonly RemoteParticipant[],
): ReadonlyMap<string, string> {
  const { t } = useTranslation();
  const [newcomers, setNewcomers] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(
    () =>
      addListeners<MessagingEvents>(messagingSocketService, {
        group_call_participant_joined({ call_session_id, user_id, username }) {
          if (call_session_id !== sessionId || !user_id || !username) return;
          setNewcomers((before) => new Map([...before, [user_id, username]]));
        },
      }),
    [sessionId],
  );
  return useMemo(() => {
    const known = new Map([...namesByIdentity(participants), ...newcomers]);
    for (const { identity, name } of present) {
      const isUnnamed = !known.has(identity) || known.get(identity) === identity;
      if (isUnnamed) known.set(identity, name || t('common.unknownUser'));
    }
    return known;
  }, [participants, newcomers, present, t]);
}
