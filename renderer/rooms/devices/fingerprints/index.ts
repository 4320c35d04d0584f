export type { VoiceFingerprint } from './fingerprintService';
export { VoiceFingerprintStore } from './fingerprintStore';
export { VoiceFingerprintEnrollment } from './VoiceFingerprintEnrollment';
export { VoiceFingerprintSelection } from './VoiceFingerprintSelection';
