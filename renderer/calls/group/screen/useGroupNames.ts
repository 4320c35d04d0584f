/*
 * Makes the map of shown names from three sources: who is present in the room, who the session
 * lists, and who the messaging socket says has joined since. Each change of a source makes the map
 * anew.
 */
import { useEffect, useMemo, useState } from 'react';
import { namesByIdentity } from '../../../core/meetings';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../../core/sockets';
import type { CallSession, RemoteParticipant } from '../../../rooms';
import { shownName } from '../../widgets';

/** What each person in the call is called, by identity: nobody is shown by an id. */
export function useGroupNames(
  { sessionId, participants }: CallSession,
  present: readonly RemoteParticipant[],
): ReadonlyMap<string, string> {
  const [newcomers, setNewcomers] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(
    () =>
      addListeners<MessagingEvents>(messagingSocketService, {
        group_call_participant_joined({ call_session_id, user_id, username }) {
          // The socket also tells of other calls; and without an id or a name there is nothing to
          // add.
          if (call_session_id !== sessionId || !user_id || !username) return;
          setNewcomers((before) => new Map([...before, [user_id, username]]));
        },
      }),
    [sessionId],
  );
  return useMemo(() => {
    const inRoom = present.map(({ identity, name }) => [identity, name] as const);
    const listed = [...namesByIdentity(participants), ...newcomers].filter(
      ([identity, name]) => name !== identity,
    );
    // For the same identity the later entry wins, so a listed name replaces the room's. Entries
    // whose name is only the identity were dropped above, or they would overwrite a real name.
    const names = new Map([...inRoom, ...listed]);
    return new Map([...names].map(([identity, name]) => [identity, shownName(name)]));
  }, [participants, newcomers, present]);
}
