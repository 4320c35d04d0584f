import type { Data, Meeting, MeetingPerson } from '../data';
import type { Events } from '../sockets';
import { fail, succeed } from './answers';
import type { GuestPasses } from './guestPasses';
import type { Joining } from './joining';
import type { MeetingRooms } from './meetingRooms';
import type { MeetingRouter } from './meetingRouter';
import type { Notices } from './notices';
import { isModerator } from './rights';

/** A waiting page asks every few seconds, also where its socket finds no way. */
const GONE_AFTER_MS = 20_000;

interface Needs {
  data: Data;
  events: Events;
  notices: Notices;
  passes: GuestPasses;
  meetingRooms: MeetingRooms;
  joining: Joining;
}

export type Lobby = ReturnType<typeof createLobby>;

/** Where guests wait until somebody lets them in. */
export function createLobby(needs: Needs) {
  const { data, events, notices, passes, meetingRooms, joining } = needs;
  const { meetings } = data;
  const lastAskedMs = new Map<string, number>();

  function isThere({ identity }: MeetingPerson): boolean {
    const askedMs = lastAskedMs.get(identity) ?? 0;
    return events.isListening(identity) || Date.now() - askedMs < GONE_AFTER_MS;
  }

  function admit(meeting: Meeting, { identity }: MeetingPerson, changes: object = {}): void {
    lastAskedMs.delete(identity);
    const guest = meetings.putPerson(meeting.id, identity, { ...changes, state: 'admitted' });
    meetingRooms.enter(meeting);
    notices.tellOne(meeting, identity, 'meeting_guest_admitted', {
      ...joining.describe(meeting, guest, {
        sessionId: identity,
        roomAddress: guest.room_address ?? '',
      }),
      ...passes.issue({ meetingId: meeting.id, identity }),
    });
  }

  const waiting = (meeting: Meeting) =>
    meetings.people(meeting.id).filter(({ state }) => state === 'waiting');

  return {
    isThere,
    admit: (meeting: Meeting, guest: MeetingPerson) => admit(meeting, guest),
    waiting: (meeting: Meeting) => waiting(meeting).filter(isThere),

    /** Whether somebody has let this guest in under this name, and nobody has refused them since. */
    hasLetIn: (guest: MeetingPerson | undefined, name: string | null): guest is MeetingPerson =>
      guest?.state === 'admitted' && guest.waiting_since !== null && guest.name === name,

    /** A guest still wants to come in. */
    keep: (identity: string): void => {
      lastAskedMs.set(identity, Date.now());
    },

    refuse(meeting: Meeting, { identity }: MeetingPerson): void {
      lastAskedMs.delete(identity);
      meetings.putPerson(meeting.id, identity, { state: 'denied', waiting_since: null });
      const refused = { participant_identity: identity };
      notices.tellOne(meeting, identity, 'meeting_guest_denied', refused);
    },

    /** Nobody has to wait any more. */
    open(meeting: Meeting): void {
      const changes = { state: 'admitted', waiting_since: null } as const;
      for (const guest of waiting(meeting)) {
        // No meeting begins for somebody who is gone.
        if (isThere(guest)) admit(meeting, guest, changes);
        else meetings.putPerson(meeting.id, guest.identity, changes);
      }
    },
  };
}

interface RequestNeeds {
  data: Data;
  lobby: Lobby;
}

export function addLobbyRequests(calls: MeetingRouter, { data, lobby }: RequestNeeds): void {
  calls.members(
    'GET',
    '/lobby',
    ({ meeting }) => {
      const waiting = lobby.waiting(meeting).map((guest) => ({
        participant_identity: guest.identity,
        display_name: guest.name,
        spoken_language: guest.spoken_language,
        listen_language: guest.listen_language,
        approx_ip: guest.address,
        waiting_since: guest.waiting_since,
      }));
      return succeed({ waiting });
    },
    isModerator,
  );

  calls.members(
    'POST',
    '/lobby/:identity/admit',
    async ({ meeting, params, readJson }) => {
      const { admit } = await readJson();
      const guest = data.meetings.person(meeting.id, params.identity ?? '');
      if (guest?.state !== 'waiting') return fail(409, 'NOT_WAITING');
      if (admit !== true) {
        lobby.refuse(meeting, guest);
        return succeed();
      }
      const isThere = lobby.isThere(guest);
      lobby.admit(meeting, guest);
      return isThere ? succeed() : fail(409, 'NO_SOCKET');
    },
    isModerator,
  );
}
