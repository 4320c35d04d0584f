import { VoiceFingerprintStore } from './devices';
import { clearMeetingFileInfoCache } from './meetingChat';

/** The next person has a voice of their own, and other meetings. */
export function forgetRooms(): void {
  VoiceFingerprintStore.setState(VoiceFingerprintStore.getInitialState());
  clearMeetingFileInfoCache();
}
