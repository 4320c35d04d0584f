export { type CallSession, type CallSource, MeetingSource } from './callSource';
export { useFleetingValue, useTurnOnCount } from './changingValues';
export { sendClientReport } from './clientReport';
export { createDeferredTimers } from './deferredTimers';
export { type CameraFacing, flipCamera } from './flipCamera';
export type { MediaKind } from './localMedia';
export {
  checkRoomServerUrl,
  createMediaRoom,
  heedData,
  listenToRoom,
  MANUAL_SUBSCRIPTION,
  preloadRoomClient,
  stopTracksAndDisconnect,
} from './mediaRoom';
export { disconnectOutcome, MEDIA_KEYS, type MediaKey } from './meetingRoom';
export { useOnSocketConnect, useTimeLimitWarning, watchMeetingEnd } from './meetingWatchers';
export { onAnotherCallBegins, tellAnotherCallBegins } from './otherCalls';
export { liveKitReconnectPolicy } from './reconnectPolicy';
export { parsePermissionEvent, parseRoleEvent } from './rightsEvents';
export { buildRoomSession, type RoomSession } from './roomSession';
export { useAudioUnlock } from './useAudioUnlock';
export { useCallDuration } from './useCallDuration';
export { useDeclaredLanguages } from './useDeclaredLanguages';
export { useKeepScreenAwake } from './useKeepScreenAwake';
export { useLatest } from './useLatest';
export { useLiveKitRoom } from './useLiveKitRoom';
export { useMeetingRoom } from './useMeetingRoom';
export { type MeetingRoomEvents, useMeetingRoomEvents } from './useMeetingRoomEvents';
export { useMicrophoneWatch } from './useMicrophoneWatch';
export { useRemoteParticipants } from './useRemoteParticipants';
