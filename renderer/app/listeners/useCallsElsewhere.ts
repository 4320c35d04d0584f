import { useEffect } from 'react';
import { asRecord, nonEmptyText } from '../../core/net';
import { currentAccountId } from '../../core/session';
import {
  addListeners,
  type CallEvents,
  callSocketService,
  type MessagingEvents,
  messagingSocketService,
} from '../../core/sockets';
import { MicrophoneArbiter } from '../../core/sound';

/**
 * The person takes up or places a call with another device, which may lie beside this computer: the people of a
 * meeting here would hear it, and so would whoever gets the voice note that is being spoken. Of each call only the
 * beginning counts, after which the person decides.
 */
export function useCallsElsewhere(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    const known = new Set<unknown>();
    const note = (call: unknown) => {
      if (known.has(call)) return;
      known.add(call);
      MicrophoneArbiter.noteCallElsewhere();
    };
    const isMe = (...ids: unknown[]) => nonEmptyText(ids.find(Boolean)) === currentAccountId();
    const removers = [
      addListeners<CallEvents>(callSocketService, {
        call_answered: (payload) => note(asRecord(payload).call_session_id),
      }),
      addListeners<MessagingEvents>(messagingSocketService, {
        group_call_started({ call_session_id: call, started_by_user_id: starter }) {
          if (isMe(starter)) note(call);
        },
        group_call_participant_joined({ call_session_id: call, odoo_id, user_id }) {
          if (isMe(odoo_id, user_id)) note(call);
        },
        'phone_call.status'({ room, status }) {
          if (status === 'ringing' || status === 'active') note(room);
        },
      }),
    ];
    return () => {
      for (const remove of removers) remove();
    };
  }, [enabled]);
}
