export { type Microphone, openMicrophone } from './microphone';
export { chooseRecordingType, startRecorder, stopRecorder } from './recorder';
