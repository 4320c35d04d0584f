export { forgetRecordings } from './forgetRecordings';
export { hasRecordingsToLose } from './hasRecordingsToLose';
export { MeetingRecorder, MicrophoneArbiter } from './recorder';
export { ActasScreen } from './screen/ActasScreen';
