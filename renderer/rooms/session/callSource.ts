import { logger } from '../../core/log';
import { MEETING_ROOM_ERRORS, type MeetingJoinRequest } from '../../core/meetings';
import { MeetingsService } from '../../store';
import { buildRoomSession, type RoomSession } from './roomSession';

/** As much of a session as every room of many has. */
export type CallSession = Pick<
  RoomSession,
  | 'sessionId'
  | 'roomName'
  | 'livekitUrl'
  | 'token'
  | 'translationEnabled'
  | 'isModerator'
  | 'participants'
>;

/** How a screen gets into a media room and out of it, whatever kind of call it is. */
export interface CallSource<Session extends CallSession = CallSession> {
  kind: 'group' | 'meeting';
  /** The group's name, or the meeting's title. */
  title: string;
  /** Rejects with a code, or with the service's own words. */
  join(): Promise<Session>;
  /** Never rejects. */
  leave(sessionId: string): Promise<void>;
}

interface MeetingToJoin extends MeetingJoinRequest {
  listenLanguage: string;
  meetingId: string;
  title: string;
}

export function MeetingSource({ meetingId, title, ...request }: MeetingToJoin) {
  const meetings = MeetingsService.getInstance();
  return {
    kind: 'meeting',
    title,
    async join() {
      const { success, data, error } = await meetings.joinMeeting(request);
      if (!success || !data) throw new Error(error || MEETING_ROOM_ERRORS.JOIN_FAILED);
      return buildRoomSession(data, request.listenLanguage);
    },
    async leave() {
      const { success, error } = await meetings.leaveMeeting(meetingId);
      if (!success) logger.call.warn('[MeetingSource] Error al salir:', error);
    },
  } satisfies CallSource<RoomSession>;
}
