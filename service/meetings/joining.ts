import { randomBytes } from 'node:crypto';
import { isLanguage, OFFERED_LANGUAGES } from '../configuration';
import type { Data, Meeting, MeetingPerson, User } from '../data';
import { type Call, type Router, textOf } from '../http';
import { fail, NOT_FOUND, succeed } from './answers';
import type { GuestPasses } from './guestPasses';
import type { Lobby } from './lobby';
import type { MeetingRooms } from './meetingRooms';
import type { Notices } from './notices';
import { createPasscodeCheck } from './passcodes';
import { isAllowed, mayAttach, mayChat } from './rights';
import { roomOf } from './roomNames';
import type { Visitors } from './visitors';
import type { Wire } from './wire';

const MAX_NAME_LENGTH = 60;
const ROOM_PASS_LIFETIME_MS = 24 * 3_600_000;

/** What somebody comes in with. */
export interface Device {
  sessionId: string;
  /** How it reaches the media rooms. */
  roomAddress: string;
}

interface Needs {
  data: Data;
  meetingRooms: MeetingRooms;
  wire: Wire;
}

export type Joining = ReturnType<typeof createJoining>;

/** What somebody gets who comes into a meeting. */
export function createJoining({ data, meetingRooms, wire }: Needs) {
  return {
    /** The way into the room for somebody who may go in. */
    describe(meeting: Meeting, person: MeetingPerson, device: Device) {
      const isAdmitted = person.state === 'admitted';
      const origin = device.roomAddress.replace(/^ws/, 'http');
      const { translation_control, guest_language_control, chat_control, files_control } = meeting;
      return {
        meeting_id: meeting.id,
        call_session_id: meeting.id,
        room_name: roomOf(meeting),
        livekit_url: device.roomAddress,
        participant_identity: person.identity,
        display_name: wire.nameOf(person),
        role: person.role,
        in_lobby: !isAdmitted,
        translation_enabled: Boolean(meeting.translation_enabled),
        source_language: person.spoken_language,
        can_chat: mayChat(meeting, person),
        can_attach_files: mayAttach(meeting, person),
        can_toggle_translation: isAllowed(translation_control, person),
        translation_control,
        guest_language_control,
        chat_control,
        files_control,
        tokens: isAdmitted
          ? [
              {
                token: meetingRooms.pass(meeting, person, device.sessionId),
                language: person.listen_language,
                expires_at: Date.now() + ROOM_PASS_LIFETIME_MS,
              },
            ]
          : [],
        active_participants: isAdmitted
          ? meetingRooms.present(meeting).map((one) => wire.toPerson(one, origin))
          : [],
      };
    },

    /** Makes somebody with an account part of the meeting. */
    admitUser(meeting: Meeting, user: User, languages: Languages): MeetingPerson {
      const former = data.meetings.person(meeting.id, user.id);
      const own = user.preferred_language ?? 'en';
      return data.meetings.putPerson(meeting.id, user.id, {
        user_id: user.id,
        spoken_language: languages.spoken ?? former?.spoken_language ?? own,
        listen_language: languages.listen ?? former?.listen_language ?? own,
      });
    },
  };
}

interface Languages {
  spoken?: string;
  listen?: string;
}

export function readLanguages(spoken: unknown, listen: unknown): Languages {
  const known = (value: unknown) => (isLanguage(textOf(value)) ? textOf(value) : undefined);
  return { spoken: known(spoken), listen: known(listen) };
}

interface RequestNeeds extends Needs {
  joining: Joining;
  notices: Notices;
  passes: GuestPasses;
  visitors: Visitors;
  lobby: Lobby;
  roomAddressFor(call: Call): string;
}

export function addJoinRequests(router: Router, needs: RequestNeeds): void {
  const { data, meetingRooms, joining, notices, passes, visitors, lobby, roomAddressFor } = needs;
  const { meetings } = data;
  const checkPasscode = createPasscodeCheck();

  /** A meeting that people can still come into. */
  function findOpen(code = ''): Meeting | undefined {
    const meeting = meetings.byCode(code);
    const isOver = meeting?.status === 'ended' || meeting?.status === 'cancelled';
    return isOver ? undefined : meeting;
  }

  function readInvitation(meeting: Meeting, body: Record<string, unknown>) {
    const invitation = passes.readInvitation(textOf(body.invite_token));
    return invitation?.meetingId === meeting.id ? invitation : null;
  }

  router.open('GET', '/api/scheduled-meetings/by-code/:code/public', ({ params }) => {
    const meeting = findOpen(params.code);
    if (!meeting) return NOT_FOUND;
    return succeed({
      title: meeting.title,
      starts_at: meeting.starts_at,
      ends_at: meeting.ends_at,
      needs_passcode: meeting.passcode_hash !== null,
      guests_allowed: Boolean(meeting.guests_allowed),
      lobby_enabled: Boolean(meeting.lobby_enabled),
      translation_enabled: Boolean(meeting.translation_enabled),
      languages: OFFERED_LANGUAGES,
    });
  });

  router.signedIn('POST', '/api/scheduled-meetings/by-code/:code/join', async (call) => {
    const { user, params, readJson } = call;
    const meeting = findOpen(params.code);
    if (!meeting) return NOT_FOUND;
    const body = await readJson();
    const invitation = readInvitation(meeting, body);
    if (!meetings.person(meeting.id, user.id) && !invitation) {
      const refusal = await checkPasscode(meeting, textOf(body.passcode), user.id);
      if (refusal) return refuseJoin(refusal);
    }
    const device = { sessionId: call.session.id, roomAddress: roomAddressFor(call) };
    const languages = readLanguages(body.spoken_language, body.listen_language);
    const person = joining.admitUser(meeting, user, languages);
    // Who was invited by mail is in the meeting under their account now.
    if (invitation) meetings.removePerson(meeting.id, invitation.email);
    // Before they choose their languages, people only try whether they may come in.
    if (languages.spoken || languages.listen) meetingRooms.enter(meeting);
    else meetingRooms.open(meeting);
    return succeed({ join: joining.describe(meeting, person, device) });
  });

  router.open('POST', '/api/scheduled-meetings/by-code/:code/guest-join', async (call) => {
    const { params, address, readJson } = call;
    const meeting = findOpen(params.code);
    if (!meeting) return NOT_FOUND;
    if (!meeting.guests_allowed) return fail(403, 'NO_GUESTS');
    const body = await readJson();
    const name = textOf(body.display_name).slice(0, MAX_NAME_LENGTH);
    if (!name) return fail(400, 'NO_NAME');
    const former = findFormerGuest(meeting, textOf(body.guest_jwt));
    if (!former && !readInvitation(meeting, body)) {
      const refusal = await checkPasscode(meeting, textOf(body.passcode), address);
      if (refusal) return refuseJoin(refusal);
    }
    const languages = readLanguages(body.spoken_language, body.listen_language);
    const roomAddress = roomAddressFor(call);
    const mustWait = meeting.lobby_enabled && former?.state !== 'admitted';
    const guest = meetings.putPerson(meeting.id, former?.identity ?? newGuestIdentity(), {
      name,
      spoken_language: languages.spoken ?? null,
      listen_language: languages.listen ?? languages.spoken ?? 'en',
      state: mustWait ? 'waiting' : 'admitted',
      waiting_since: mustWait ? Date.now() : null,
      address,
      room_address: roomAddress,
    });
    if (mustWait) {
      lobby.keep(guest.identity);
      notices.tellModerators(meeting, 'meeting_lobby_waiting');
    } else meetingRooms.enter(meeting);
    const device = { sessionId: guest.identity, roomAddress };
    return succeed({
      join: { ...joining.describe(meeting, guest, device), ...issue(meeting, guest) },
      languages: OFFERED_LANGUAGES,
    });
  });

  router.open(
    'GET',
    '/api/scheduled-meetings/token',
    visitors.admit((call) => {
      const { visitor, query } = call;
      const meeting = findOpen(query.get('code') ?? '');
      const former = meeting && meetings.person(meeting.id, visitor.identity);
      if (!meeting || !former) return NOT_FOUND;
      if (former.state === 'denied') return fail(403, 'DENIED');
      if (former.state === 'waiting') {
        lobby.keep(former.identity);
        return fail(409, 'IN_LOBBY');
      }
      const languages = readLanguages(query.get('spoken_language'), query.get('listen_language'));
      const person = meetings.putPerson(meeting.id, visitor.identity, {
        spoken_language: languages.spoken ?? former.spoken_language,
        listen_language: languages.listen ?? former.listen_language,
      });
      meetingRooms.enter(meeting);
      const device = { sessionId: visitor.sessionId, roomAddress: roomAddressFor(call) };
      const join = joining.describe(meeting, person, device);
      return succeed(visitor.user ? join : { ...join, ...issue(meeting, person) });
    }),
  );

  const issue = (meeting: Meeting, { identity }: MeetingPerson) =>
    passes.issue({ meetingId: meeting.id, identity });

  const refuseJoin = (error: string) => fail(error === 'TOO_MANY_TRIES' ? 429 : 403, error);

  function findFormerGuest(meeting: Meeting, token: string): MeetingPerson | undefined {
    const guest = passes.read(token)?.guest;
    return guest?.meetingId === meeting.id
      ? meetings.person(meeting.id, guest.identity)
      : undefined;
  }
}

const newGuestIdentity = () => `guest_${randomBytes(8).toString('hex')}`;
