export { VoiceMessageBubble, type VoiceMessageBubbleProps } from './VoiceMessageBubble';
export { VoiceRecorder, type VoiceRecorderProps } from './VoiceRecorder';
export { formatVoiceDuration } from './voiceDurations';
export { VoiceMessageService } from './voiceMessageService';
export { voiceNoteToMp3 } from './voiceNoteToMp3';
