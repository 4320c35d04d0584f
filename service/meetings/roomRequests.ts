import type { Data, Meeting, MeetingPerson, MeetingRole } from '../data';
import { textOf } from '../http';
import { FORBIDDEN, fail, succeed } from './answers';
import type { MeetingRooms } from './meetingRooms';
import type { MeetingRouter } from './meetingRouter';
import { isModerator, isOrganizer } from './rights';
import type { Wire } from './wire';

const GIVEN_ROLES: MeetingRole[] = ['copresentador', 'asistente'];

interface Needs {
  data: Data;
  meetingRooms: MeetingRooms;
  wire: Wire;
}

/** What people do to one another, and for themselves, while they are in a meeting. */
export function addRoomRequests(calls: MeetingRouter, needs: Needs): void {
  const { data, meetingRooms, wire } = needs;
  const { meetings } = data;

  calls.members('GET', '/participants', ({ meeting }) =>
    succeed({
      active_participants: meetingRooms
        .present(meeting)
        .map((one) => wire.toPresentPerson(meeting, one)),
    }),
  );

  calls.members('POST', '/leave', ({ meeting, user, session }) => {
    meetingRooms.leave(meeting, user.id, session.id);
    return succeed();
  });
  calls.everybody('POST', '/guest-leave', ({ meeting, visitor }) => {
    meetingRooms.leave(meeting, visitor.identity, visitor.sessionId);
    return succeed();
  });

  /** Somebody else in the meeting, named by the request. */
  function findOther(meeting: Meeting, asker: MeetingPerson, identity: unknown) {
    const other = meetings.person(meeting.id, textOf(identity));
    return other?.identity === asker.identity ? undefined : other;
  }

  calls.members(
    'POST',
    '/participant-permissions',
    async ({ meeting, person, readJson }) => {
      const { participant_id, chat, files } = await readJson();
      const other = findOther(meeting, person, participant_id);
      if (!other) return fail(404, 'NOT_INVITED');
      if (isOrganizer(other)) return FORBIDDEN;
      const changed = meetings.putPerson(meeting.id, other.identity, {
        ...(typeof chat === 'boolean' && { can_chat: Number(chat) }),
        ...(typeof files === 'boolean' && { can_attach: Number(files) }),
      });
      meetingRooms.tellPresent(meeting, 'meeting_participant_permissions', {
        participant_identity: other.identity,
        chat: toFlag(changed.can_chat),
        files: toFlag(changed.can_attach),
        set_by: person.identity,
      });
      return succeed();
    },
    isModerator,
  );

  calls.members(
    'POST',
    '/participant-role',
    async ({ meeting, person, readJson }) => {
      const body = await readJson();
      const role = GIVEN_ROLES.find((one) => one === body.role);
      const other = findOther(meeting, person, body.participant_id);
      if (!role || !other) return fail(400, 'BAD_BODY');
      if (isOrganizer(other)) return FORBIDDEN;
      meetings.putPerson(meeting.id, other.identity, { role });
      meetingRooms.tellPresent(meeting, 'meeting_participant_role', {
        participant_identity: other.identity,
        role,
        set_by: person.identity,
      });
      return succeed();
    },
    isOrganizer,
  );

  calls.everybody('POST', '/client-report', async ({ meeting, readJson }) => {
    const { stage, error } = await readJson();
    // Whatever a page sends is one line of the output, and a short one.
    const text = JSON.stringify([textOf(stage), textOf(error)].map((part) => part.slice(0, 200)));
    console.warn(`[service] A page in the meeting ${meeting.id} reports ${text}`);
    return succeed();
  });
}

const toFlag = (value: number | null) => (value === null ? undefined : Boolean(value));
