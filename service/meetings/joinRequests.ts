import { randomBytes } from 'node:crypto';
import { OFFERED_LANGUAGES } from '../configuration';
import type { Data, Meeting, MeetingPerson } from '../data';
import { type Answer, type Call, type Router, textOf } from '../http';
import { fail, NOT_FOUND, succeed } from './answers';
import type { GuestPasses, Invitation } from './guestPasses';
import { type Joining, readLanguages } from './joining';
import type { Lobby } from './lobby';
import type { MeetingRooms } from './meetingRooms';
import type { Notices } from './notices';
import { createPasscodeCheck } from './passcodes';
import type { Visitors } from './visitors';

const MAX_NAME_LENGTH = 60;

interface Needs {
  data: Data;
  meetingRooms: MeetingRooms;
  joining: Joining;
  notices: Notices;
  passes: GuestPasses;
  visitors: Visitors;
  lobby: Lobby;
  roomAddressFor(call: Call): string;
}

/** The ways into a meeting: with an account, as a guest, and once more with another language. */
export function addJoinRequests(router: Router, needs: Needs): void {
  const { data, meetingRooms, joining, notices, passes, visitors, lobby, roomAddressFor } = needs;
  const { contacts, meetings } = data;
  const checkPasscode = createPasscodeCheck();

  /** A meeting that people can still come into. */
  function findOpen(code = ''): Meeting | undefined {
    const meeting = meetings.byCode(code);
    const isOver = meeting?.status === 'ended' || meeting?.status === 'cancelled';
    return isOver ? undefined : meeting;
  }

  /** The meeting for somebody who has what it takes to come in, or why they can't. */
  async function findFor(
    code: string | undefined,
    body: Record<string, unknown>,
    who: string,
    isKnown: (meeting: Meeting) => boolean,
    isShutOut = (_meeting: Meeting) => false,
  ): Promise<{ meeting: Meeting; invitation: Invitation | null } | Answer> {
    const wanted = findOpen(code);
    if (!wanted) return NOT_FOUND;
    const given = passes.readInvitation(textOf(body.invite_token));
    const invitation = given?.meetingId === wanted.id ? given : null;
    if (!invitation && !isKnown(wanted)) {
      if (isShutOut(wanted)) return NOT_FOUND;
      const refusal = await checkPasscode(wanted, textOf(body.passcode), who);
      if (refusal) return fail(refusal === 'TOO_MANY_TRIES' ? 429 : 403, refusal);
    }
    // It may have ended while the passcode was checked.
    const meeting = findOpen(code);
    return meeting ? { meeting, invitation } : NOT_FOUND;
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
    const body = await readJson();
    const isKnown = (meeting: Meeting) => Boolean(meetings.person(meeting.id, user.id));
    // Who is blocked doesn't learn of it.
    const isBlocked = (meeting: Meeting) => contacts.isBlocked(meeting.organizer_id, user.id);
    const found = await findFor(params.code, body, user.id, isKnown, isBlocked);
    if ('status' in found) return found;
    const { meeting, invitation } = found;
    const languages = readLanguages(body.spoken_language, body.listen_language);
    // Before they choose their languages, people only try whether they may come in.
    const isEntering = Boolean(languages.spoken || languages.listen);
    const sessionId = isEntering ? call.session.id : undefined;
    const device = { sessionId, roomAddress: roomAddressFor(call) };
    const person = joining.admitUser(meeting, user, languages);
    // Who was invited by mail is in the meeting under their account now.
    if (invitation) meetings.removePerson(meeting.id, invitation.email);
    if (isEntering) meetingRooms.enter(meeting);
    else meetingRooms.open(meeting);
    return succeed({ join: joining.describe(meeting, person, device) });
  });

  router.open('POST', '/api/scheduled-meetings/by-code/:code/guest-join', async (call) => {
    const { params, address, readJson } = call;
    const body = await readJson();
    if (findOpen(params.code)?.guests_allowed === 0) return fail(403, 'NO_GUESTS');
    const name = textOf(body.display_name).slice(0, MAX_NAME_LENGTH);
    if (!name) return fail(400, 'NO_NAME');
    const findFormer = (meeting: Meeting) => findFormerGuest(meeting, textOf(body.guest_jwt));
    const isKnown = (meeting: Meeting) => findFormer(meeting) !== undefined;
    const found = await findFor(params.code, body, address, isKnown);
    if ('status' in found) return found;
    const { meeting } = found;
    const former = findFormer(meeting);
    const languages = readLanguages(body.spoken_language, body.listen_language);
    const roomAddress = roomAddressFor(call);
    // Nobody has to be asked twice about the same guest, however old the pass is.
    const isStillInside = former?.name === name && isInside(meeting, former);
    const comesBack = lobby.hasLetIn(former, name) || isStillInside;
    const mustWait = meeting.lobby_enabled && !comesBack;
    const guest = meetings.putPerson(meeting.id, former?.identity ?? newGuestIdentity(), {
      name,
      spoken_language: languages.spoken ?? null,
      listen_language: languages.listen ?? languages.spoken ?? 'en',
      state: mustWait ? 'waiting' : 'admitted',
      waiting_since: comesBack ? former.waiting_since : mustWait ? Date.now() : null,
      address,
      room_address: roomAddress,
    });
    if (mustWait) {
      // A way into the room that they may still have from before ends here.
      meetingRooms.leave(meeting, guest.identity, guest.identity);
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
      const mayEnter =
        visitor.user || !meeting.lobby_enabled || lobby.hasLetIn(former, former.name);
      // Whoever found the door open, and left, knocks like everybody else.
      if (!mayEnter && !isInside(meeting, former)) return fail(403, 'DENIED');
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

  const isInside = (meeting: Meeting, { identity }: MeetingPerson) =>
    meetingRooms.present(meeting).some((person) => person.identity === identity);

  const issue = (meeting: Meeting, { identity }: MeetingPerson) =>
    passes.issue({ meetingId: meeting.id, identity });

  function findFormerGuest(meeting: Meeting, token: string): MeetingPerson | undefined {
    const guest = passes.read(token)?.guest;
    return guest?.meetingId === meeting.id
      ? meetings.person(meeting.id, guest.identity)
      : undefined;
  }
}

const newGuestIdentity = () => `guest_${randomBytes(8).toString('hex')}`;
