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
export * from './session';
export * from './voices';

export function clearMeetingChatDrafts(): void {}
export function clearMeetingFileInfoCache(): void {}
