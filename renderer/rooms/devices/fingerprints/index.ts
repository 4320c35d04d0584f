export type { VoiceFingerprint } from './fingerprintService';
export { VoiceFingerprintStore } from './fingerprintStore';
export { VoiceFingerprintSelection } from './VoiceFingerprintSelection';
