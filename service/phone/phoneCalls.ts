/*
 * Keeps the calls from windows to telephones and moves each from ringing through active to its
 * end, driven by timers and by the caller entering or leaving the room. place opens the room and
 * waits; the caller's arrival dials the telephone. Every end goes through one function, which
 * stops the timers, updates the stored call and tells the user's windows. The call objects are
 * changed in place, and only the newest of each person is kept.
 */
import { randomUUID } from 'node:crypto';
import { type CallRooms, type CallTimes, createTimers, type Device } from '../calls';
import { type Data, shownName, type User } from '../data';
import type { Events } from '../sockets';
import { telephoneAt } from './telephones';

interface PhoneCallOrder {
  /** The window's own: the same order may come again when its answer was lost. */
  key: string;
  to: string;
  fromLanguage: string;
  toLanguage: string;
}

export interface PhoneCall extends PhoneCallOrder {
  id: string;
  room: string;
  userId: string;
  sessionId: string;
  status: 'ringing' | 'active' | 'not_answered' | 'ended';
  /**
   * Set exactly when the status is 'not_answered'.
   */
  reason: 'busy' | 'no_answer' | 'wrong_number' | null;
  /**
   * 'connecting' lasts until the first entry and never comes back, which is how a first entry is
   * told from a return.
   */
  you: 'connecting' | 'in' | 'away';
  phone: 'ringing' | 'talking' | 'gone';
}

interface Needs extends CallTimes {
  data: Data;
  rooms: CallRooms;
  events: Events;
  onOver(call: PhoneCall): void;
}

const REFUSAL_AFTER_MS = 1000;
/** Minutes cost money: nobody pays for a telephone that talks to an empty room. */
const AWAY_LIMIT_MS = 10_000;
const KEEP_PLACE_MS = 2000;
/** A window that was still on its way into the room learns there why nobody answered. */
const CLOSE_AFTER_MS = 10_000;

export type PhoneCalls = ReturnType<typeof createPhoneCalls>;

/** Calls from a window to a telephone: one at a time for each person. */
export function createPhoneCalls(needs: Needs) {
  const { data, rooms, events, ringLimitMs, absenceLimitMs, onOver } = needs;
  const { calls, together } = data;
  /** Also when it is over: the window asks how it ended. */
  const newest = new Map<string, PhoneCall>();
  const ringing = createTimers();
  const absence = createTimers();
  const closing = createTimers();

  function change(call: PhoneCall, changes: Partial<PhoneCall>): void {
    // Changed in place, so everybody who holds the call, such as the room callbacks and timers,
    // sees the new state.
    Object.assign(call, changes);
    const payload = { room: call.room, ...describe(call) };
    events.calls([call.userId], 'phone_call.status', payload);
    events.messaging([call.userId], 'phone_call.status', payload);
  }

  function end(call: PhoneCall, reason: PhoneCall['reason'] = null): void {
    // Several causes can meet, such as hanging up just before a timer fires. The first one wins,
    // so onOver runs once for each call.
    if (!isLive(call)) return;
    ringing.clear(call.id);
    absence.clear(call.id);
    calls.end(call.id, 'ended');
    change(call, { status: reason ? 'not_answered' : 'ended', reason, phone: 'gone' });
    // With a busy telephone the refusal comes one second after the caller's entry and the room
    // closes ten seconds after that, unless hangUp closes it sooner.
    if (reason) closing.later(call.id, CLOSE_AFTER_MS, () => rooms.close(call.room));
    else rooms.close(call.room);
    onOver(call);
  }

  /** Only once the caller can hear it: nobody picks up for an empty room. */
  function dial(call: PhoneCall): void {
    const telephone = telephoneAt(call.to);
    if ('picksUpAfterMs' in telephone) {
      ringing.later(call.id, telephone.picksUpAfterMs, () => pickUp(call, telephone.language));
      return;
    }
    const { refusal } = telephone;
    // Only ringing in vain lasts the full ring limit; a busy or wrong number is reported after one
    // second.
    const afterMs = refusal === 'no_answer' ? ringLimitMs : REFUSAL_AFTER_MS;
    ringing.later(call.id, afterMs, () => end(call, refusal));
  }

  function pickUp(call: PhoneCall, language: string): void {
    calls.answer(call.id);
    // This identity differs from the user's id, so onJoined doesn't take the telephone for the
    // caller.
    rooms.joinSpeaker(call.room, { identity: `telephone-${call.id}`, name: call.to, language });
    change(call, { status: 'active', phone: 'talking' });
  }

  function enter(call: PhoneCall): void {
    // Read before the change overwrites it: a caller who comes back from 'away' must not have the
    // telephone dialled again.
    const isFirst = call.you === 'connecting';
    absence.clear(call.id);
    change(call, { you: 'in' });
    if (isFirst) dial(call);
  }

  function leave(call: PhoneCall): void {
    change(call, { you: 'away' });
    // A return within ten seconds clears this timer in enter. Otherwise the call ends without a
    // reason, so as 'ended' and not as 'not_answered'.
    absence.later(call.id, AWAY_LIMIT_MS, () => end(call));
  }

  function find(userId: string, room: string): PhoneCall | undefined {
    const call = newest.get(userId);
    return call?.room === room ? call : undefined;
  }

  function endEach(isMeant: (call: PhoneCall) => boolean): void {
    for (const call of [...newest.values()].filter(isMeant)) end(call);
  }

  return {
    find,

    /** The same order gets the same call for as long as that lives. */
    place({ user, sessionId }: Device, order: PhoneCallOrder): PhoneCall | 'busy' | 'reused' {
      const present = newest.get(user.id);
      if (present && isLive(present)) {
        // An over call never gets here, so its key may be used again for a new one.
        if (present.key !== order.key) return 'busy';
        const { to, fromLanguage, toLanguage } = present;
        const isSame =
          to === order.to && fromLanguage === order.fromLanguage && toLanguage === order.toLanguage;
        return isSame ? present : 'reused';
      }
      const id = randomUUID();
      const call: PhoneCall = {
        ...order,
        id,
        room: `phone-${id}`,
        userId: user.id,
        sessionId,
        status: 'ringing',
        reason: null,
        you: 'connecting',
        phone: 'ringing',
      };
      const row = { id, type: 'audio', caller_id: user.id, title: call.to } as const;
      together(() => calls.add({ ...row, is_translated: 1, status: 'ringing' }, [user.id]));
      // Replaces the person's previous call, which find no longer returns from now on.
      newest.set(user.id, call);
      rooms.open({
        name: call.room,
        translated: true,
        keepPlaceMs: KEEP_PLACE_MS,
        // The room of an unanswered call stays open for a while, so the caller may still enter
        // after the end. Without the check for a living call that would dial the telephone.
        onJoined: (identity) => identity === call.userId && isLive(call) && enter(call),
        onLeft: (identity) => identity === call.userId && isLive(call) && leave(call),
      });
      // Ends a call whose caller never arrives. It shares its key with the timer of leave, and
      // enter clears either one.
      absence.later(id, absenceLimitMs, () => end(call));
      return call;
    },

    passFor: (call: PhoneCall, user: User): string =>
      rooms.pass({
        room: call.room,
        identity: user.id,
        name: shownName(user),
        spokenLanguage: call.fromLanguage,
        listenLanguage: call.fromLanguage,
      }),

    hangUp(call: PhoneCall): void {
      // Does nothing for a call that is over, which is why the timer and the room are dealt with
      // here too: hanging up an unanswered call closes its room at once. For a living call the
      // room is closed twice.
      end(call);
      closing.clear(call.id);
      rooms.close(call.room);
    },

    /** Whether the person talks on the telephone with another device. */
    talksElsewhere({ user, sessionId }: Device): boolean {
      const call = newest.get(user.id);
      // A call that still rings doesn't count, nor one whose caller is away from the room.
      return call?.status === 'active' && call.you === 'in' && call.sessionId !== sessionId;
    },

    endOnDevice: (closed: string) => endEach(({ sessionId }) => sessionId === closed),

    close(): void {
      endEach(() => true);
      // What remains after ending the living calls are the delayed closings of unanswered ones.
      for (const { id } of newest.values()) closing.clear(id);
    },
  };
}

/**
 * The state as windows get it, both in events and when they ask. The order's key and the user and
 * session ids stay out.
 */
export function describe(call: PhoneCall) {
  return {
    status: call.status,
    reason: call.reason,
    sides: {
      you: { language: call.fromLanguage, state: call.you },
      phone: { language: call.toLanguage, state: call.phone },
    },
  };
}

function isLive({ status }: PhoneCall): boolean {
  return status === 'ringing' || status === 'active';
}
