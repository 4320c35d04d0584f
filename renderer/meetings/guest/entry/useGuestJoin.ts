import { useState } from 'react';
import { buildRoomSession } from '../../../rooms/entrance';
import { guestJoin, saveGuestChoices } from '../api';
import type { GuestEntry, GuestPreferences } from '../guestEntry';

interface GuestRequest {
  displayName: string;
  passcode: string;
  preferences: GuestPreferences;
}

/** Takes a guest into the meeting, or tells with a code why not. */
export function useGuestJoin(
  { joinCode, inviteToken }: { joinCode: string; inviteToken?: string },
  onJoined: (entry: GuestEntry) => void,
) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();

  const join = async ({ displayName, passcode, preferences }: GuestRequest) => {
    if (busy) return;
    setBusy(true);
    setError(undefined);
    const { spokenLanguage, listenLanguage, voiceGender } = preferences;
    const { success, data, error } = await guestJoin({
      joinCode,
      displayName,
      spokenLanguage,
      listenLanguage,
      passcode: passcode.trim(),
      inviteToken,
    });
    setBusy(false);
    if (!success || !data) return setError(error || 'JOIN_FAILED');
    saveGuestChoices(joinCode, { displayName, spokenLanguage, voiceGender });
    // Who waits without a pass would never hear that they may come in.
    if (data.inLobby && !data.guestJwt) return setError('JOIN_FAILED');
    try {
      onJoined({
        meetingId: data.meetingId,
        displayName,
        participantIdentity: data.participantIdentity,
        guestJwt: data.guestJwt,
        guestJwtExpiresAt: data.guestJwtExpiresAt,
        languagesOnOffer: data.languagesOnOffer,
        session: data.inLobby ? undefined : buildRoomSession(data, listenLanguage),
        preferences,
      });
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || 'JOIN_FAILED');
    }
  };

  return { join, busy, error };
}
