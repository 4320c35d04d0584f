import { VoiceFingerprintStore } from './devices';

/** The next person has a voice of their own. */
export function forgetRooms(): void {
  VoiceFingerprintStore.setState({ fingerprints: [], error: null });
}
