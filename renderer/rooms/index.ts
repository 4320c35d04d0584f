/** The client itself loads with the first room; see `createMediaRoom`. */
export type {
  LocalParticipant,
  Participant,
  RemoteParticipant,
  RemoteTrackPublication,
  Room,
  RoomEventCallbacks,
} from 'livekit-client';
export * from './conventions';
export * from './devices';
export { type MeetingRef, parseMeetingRef } from './meetingEvents';
export * from './session';
export { isDarkColor, speakerColor } from './speakerColor';
export { cachedDateTimeFormat, formatTimeHM } from './times';
export * from './voices';
export {
  clampOriginalVoiceVolume,
  clampTranslationVolume,
  ORIGINAL_VOICE_VOLUME_LIMITS,
  TRANSLATION_VOLUME_LIMITS,
} from './volumeLimits';
export {
  type OriginalVoiceSettings,
  type TranslationVolumeSettings,
  VolumeSettingsService,
  volumeSettingsService,
} from './volumeSettings';

export function clearMeetingChatDrafts(): void {}
export function clearMeetingFileInfoCache(): void {}
