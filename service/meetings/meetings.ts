import type { Letter, Tokens } from '../account';
import type { Data, User } from '../data';
import type { Call, Router } from '../http';
import type { Rooms } from '../rooms';
import type { Events, ServiceSocket } from '../sockets';
import { addCalendarRequests } from './calendarRequests';
import { createMeetingChat } from './chat';
import { addMeetingChatRequests } from './chatRequests';
import { serveMeetingChat } from './chatSocket';
import { createMeetingFiles } from './files';
import { createGuestLanguages } from './guestLanguages';
import { createGuestPasses } from './guestPasses';
import { createInvitations } from './invitations';
import { createJoining } from './joining';
import { addJoinRequests } from './joinRequests';
import { addLobbyRequests, createLobby } from './lobby';
import { createMeetingRooms, type MeetingTimes } from './meetingRooms';
import { createMeetingRouter } from './meetingRouter';
import { createNotices } from './notices';
import { createPlanning } from './planning';
import { createReminders } from './reminders';
import { addRoomRequests } from './roomRequests';
import { createMeetingSync } from './sync';
import { addTranscriptRequests, createTranscript } from './transcript';
import { addTranslationRequests } from './translationRequests';
import { createVisitors } from './visitors';
import { createWire } from './wire';

interface Needs extends MeetingTimes {
  data: Data;
  rooms: Rooms;
  events: Events;
  tokens: Tokens;
  guestPassLifetimeMs: number;
  avatarOf(user: User): string | null;
  /** The address under which guests come in, as far as there is a page for them. */
  joinUrl(code: string): string | undefined;
  /** How whoever asks reaches the media rooms. */
  roomAddressFor(call: Call): string;
  sendMail(letter: Letter): void;
}

export type Meetings = ReturnType<typeof createMeetings>;

/** Everything that happens in meetings, from their plan to what is left of them. */
export function createMeetings(needs: Needs) {
  const { data, events, tokens } = needs;
  const passes = createGuestPasses(data.signingKey, needs.guestPassLifetimeMs);
  const visitors = createVisitors({ tokens, passes, meetings: data.meetings });
  const notices = createNotices(data.meetings, events);
  const reminders = createReminders({ ...needs, notices });
  const wire = createWire(needs);
  const chat = createMeetingChat({ data, notices, wire });
  const transcript = createTranscript({ data, wire });
  const onWords = transcript.write;
  const guestLanguages = createGuestLanguages({ ...needs, meetings: data.meetings, wire });
  const meetingRooms = createMeetingRooms({
    ...needs,
    notices,
    reminders,
    guestLanguages,
    wire,
    onWords,
  });
  const planning = createPlanning(data);
  const joining = createJoining({ data, meetingRooms, wire });
  const shared = {
    ...needs,
    passes,
    visitors,
    notices,
    reminders,
    wire,
    chat,
    meetingRooms,
    joining,
  };
  const lobby = createLobby(shared);
  return {
    visitors,
    chat,
    files: createMeetingFiles(data, chat),
    sync: createMeetingSync(data),
    serveSocket(socket: ServiceSocket): void {
      serveMeetingChat(socket, chat);
      const { userId, isGuest } = socket.data;
      if (isGuest) return;
      reminders.greet(
        userId,
        (meeting) => meetingRooms.hasBeenIn(meeting, userId) || meetingRooms.isDeserted(meeting),
      );
    },
    hold: planning.hold,
    /** Whoever planned them is about to be gone. */
    cancelAllOf(organizerId: string): void {
      for (const meeting of data.meetings.openOf(organizerId)) {
        meetingRooms.finish(meeting, 'cancelled');
      }
    },
    setHosts: meetingRooms.setHosts,
    endOnDevice: meetingRooms.removeDevice,
    close(): void {
      meetingRooms.close();
      transcript.close();
    },

    addRequests(router: Router): void {
      const calls = createMeetingRouter(router, visitors, data.meetings);
      addJoinRequests(router, { ...shared, lobby });
      addCalendarRequests(router, calls, {
        ...shared,
        planning,
        lobby,
        invite: createInvitations(shared),
      });
      addRoomRequests(calls, shared);
      addTranslationRequests(calls, { ...shared, guestLanguages });
      addLobbyRequests(calls, { data, lobby });
      addTranscriptRequests(calls, transcript);
      addMeetingChatRequests(router, shared);
    },
  };
}
