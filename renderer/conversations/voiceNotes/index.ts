export { useSinglePlayer } from './useSinglePlayer';
export { VoiceMessageBubble, type VoiceMessageBubbleProps } from './VoiceMessageBubble';
export { VoicePlayerBar } from './VoicePlayerBar';
export { VoiceRecorder, type VoiceRecorderProps } from './VoiceRecorder';
export { VoiceMessageService } from './voiceMessageService';
export { voiceNoteToMp3 } from './voiceNoteToMp3';
