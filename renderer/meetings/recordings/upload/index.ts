export * from './recordingRules';
export {
  AudioGone,
  markFailedRecording,
  markReadyRecording,
  markRejectedRecording,
  RecordingUploader,
} from './recordingUploader';
