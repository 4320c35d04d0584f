export * from './recordingRules';
export { AudioGone, markRejectedRecording, RecordingUploader } from './recordingUploader';
