export { isAnythingPlaying } from './activePlayer';
export { useSinglePlayer } from './useSinglePlayer';
export { VoiceMessageBubble, type VoiceMessageBubbleProps } from './VoiceMessageBubble';
export { VoicePlayerBar } from './VoicePlayerBar';
export { type RecordedNote, VoiceRecorder, type VoiceRecorderProps } from './VoiceRecorder';
export { VoiceMessageService } from './voiceMessageService';
export { voiceNoteToMp3 } from './voiceNoteToMp3';
