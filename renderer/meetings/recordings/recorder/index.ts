export { MeetingRecorder, NoSePuedeGrabar, type RecorderStatus } from './meetingRecorder';
export { loadMaxSeconds, recordingCapSeconds, rememberMaxSeconds } from './recordingCap';
export { tellOfRecording } from './tellOfRecording';
