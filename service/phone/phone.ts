/*
 * Puts the telephone side of the service together: the requests for caller ids and calls, and the
 * telephones that call back. callBack is handed to createPhoneCalls as onOver, so the end of an
 * outgoing call may, three seconds later, place an incoming one through directCalls.
 */
import { type CallRooms, type CallTimes, createTimers, type DirectCalls } from '../calls';
import type { Data } from '../data';
import type { Router } from '../http';
import type { Events } from '../sockets';
import { addCallerIdRequests } from './callerId';
import { addPhoneCallRequests } from './phoneCallRequests';
import { createPhoneCalls, type PhoneCall } from './phoneCalls';
import { telephoneAt } from './telephones';

interface Needs extends CallTimes {
  data: Data;
  rooms: CallRooms;
  events: Events;
  directCalls: DirectCalls;
}

const CALLS_BACK_AFTER_MS = 3000;

/** Telephones: those that people call, and those that call a number of theirs. */
export function createPhone(needs: Needs) {
  const { data, rooms, directCalls } = needs;
  // callBack can be passed before timers exists, because it runs only when a call is over.
  const phoneCalls = createPhoneCalls({ ...needs, onOver: callBack });
  const timers = createTimers();

  function callBack({ to, userId }: PhoneCall): void {
    const telephone = telephoneAt(to);
    const language = 'callsBackIn' in telephone && telephone.callsBackIn;
    if (!language) return;
    timers.later('', CALLS_BACK_AFTER_MS, () => {
      // Line and user are looked up when the timer fires, not when the call ends: a number
      // switched from 'app' to 'off' in those three seconds no longer rings.
      const line = data.phoneNumbers.of(userId).findLast(({ status }) => status === 'active');
      const user = data.users.byId(userId);
      if (!user || line?.answer_mode !== 'app') return;
      const { id, number } = line;
      // The line's own language is that of whoever answers where it is forwarded to.
      const languages = { caller: language, callee: user.preferred_language ?? 'es' };
      directCalls.placeFromTelephone(user, languages, { id, number, callerPhone: to });
    });
  }

  return {
    addRequests(router: Router): void {
      addCallerIdRequests(router, data.callerIds);
      addPhoneCallRequests(router, { data, phoneCalls, rooms });
    },

    endOnDevice: (sessionId: string) => phoneCalls.endOnDevice(sessionId),
    talksElsewhere: phoneCalls.talksElsewhere,

    close(): void {
      // This has to come second: closing phoneCalls ends the living calls, and each of those ends
      // may set a new timer here.
      phoneCalls.close();
      timers.clear('');
    },
  };
}
