export { forgetRecordings } from './forgetRecordings';
export { MeetingRecorder, MicrophoneArbiter } from './recorder';
