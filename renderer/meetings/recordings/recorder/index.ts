export { MeetingRecorder, NoSePuedeGrabar, type RecorderStatus } from './meetingRecorder';
export { MicrophoneArbiter } from './microphoneArbiter';
export { loadMaxSeconds, recordingCapSeconds, rememberMaxSeconds } from './recordingCap';
