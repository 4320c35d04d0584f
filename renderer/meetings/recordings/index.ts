export { forgetRecordings } from './forgetRecordings';
export { MeetingRecorder, MicrophoneArbiter } from './recorder';
export { ActasScreen } from './screen/ActasScreen';
