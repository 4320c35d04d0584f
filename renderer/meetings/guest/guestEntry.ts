import type { MediaChoice, VoiceGender } from '../../core/ui';
import type { RoomSession } from '../../rooms/entrance';

/** Somebody whom the meeting has taken in, into its lobby at least. */
export interface GuestEntry {
  meetingId: string;
  displayName: string;
  /** Under which the service knows this guest in the meeting. */
  participantIdentity: string;
  /** The guest's pass. Who has none is in the room, and can do no more than be there. */
  guestJwt?: string;
  guestJwtExpiresAt?: number;
  /** Codes. */
  languagesOnOffer: string[];
  /** Absent while the guest waits. */
  session?: RoomSession;
  preferences: GuestPreferences;
}

export interface GuestPreferences extends MediaChoice {
  spokenLanguage: string;
  listenLanguage: string;
  voiceGender?: VoiceGender;
}

export const SILENT_AND_UNSEEN: MediaChoice = { micEnabled: false, cameraEnabled: false };

/** Who looks at something else at that moment must neither be heard nor seen before they know of it. */
export function enterRoom(guest: GuestEntry, session: RoomSession): GuestEntry {
  const devices = document.hidden ? SILENT_AND_UNSEEN : {};
  return { ...guest, session, preferences: { ...guest.preferences, ...devices } };
}
