import type { VoiceGender } from '../../core/ui';
import type { RoomSession } from '../../rooms';

/** What the room is entered with. A meeting that was begun in haste brings neither voice nor camera. */
export interface MeetingRoomEntry {
  session: RoomSession;
  spokenLanguage: string;
  listenLanguage: string;
  /** With which the translator speaks for the person. */
  voiceGender?: VoiceGender;
  /** Also when absent, like the camera. */
  micEnabled?: boolean;
  cameraEnabled?: boolean;
}

/** Also tells the meeting's window which meeting it shows. */
export interface MeetingWindowEntry extends MeetingRoomEntry {
  meetingId: string;
  /** The page has loaded anew in the middle of the meeting. */
  isReturn?: true;
}
