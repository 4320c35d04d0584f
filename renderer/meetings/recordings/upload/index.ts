export * from './recordingRules';
export {
  AudioGone,
  markReadyRecording,
  markRejectedRecording,
  RecordingUploader,
} from './recordingUploader';
