export { keepStillPresent, useUntranslatedNotice, withoutDismissed } from './dismissedNotices';
export { FloatingCaption, type FloatingCaptionProps } from './FloatingCaption';
export type { TranslatedGuest } from './guestNotices';
export { NoTranslationNotice } from './NoTranslationNotice';
export * from './panel';
export { autoEnableSubtitles, type SubtitlesState, toSubtitlesState } from './subtitlesState';
export { TranslatorNotices } from './TranslatorNotices';
export {
  entryDisplayText,
  speakerDisplayName,
  type TranscriptEntry,
  transcriptMarkers,
} from './transcript';
export { parseTranscriptPacket, type TranscriptPacket } from './transcriptPackets';
export { transcriptFileName, transcriptToText } from './transcriptText';
export { useFloatingEntry } from './useFloatingEntry';
export { type GuestTranslation, useGuestTranslation } from './useGuestTranslation';
export { type MeetingSubtitles, useMeetingSubtitles } from './useMeetingSubtitles';
export { useRoomSubtitles } from './useRoomSubtitles';
export { type RoomTranscript, useRoomTranscript } from './useRoomTranscript';
export { useSpeakerCaptions } from './useSpeakerCaptions';
