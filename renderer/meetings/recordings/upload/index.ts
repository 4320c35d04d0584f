export { markFailedRecording, markReadyRecording, markRejectedRecording } from './jobNews';
export * from './recordingRules';
export { AudioGone, RecordingUploader } from './recordingUploader';
