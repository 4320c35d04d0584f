export type { CallQuality, CallRoomOptions, CallRoomState } from './callRoom';
export { type CallSession, type CallSource, MeetingSource, type MeetingToJoin } from './callSource';
export { useFleetingValue, useTurnOnCount } from './changingValues';
export { sendClientReport } from './clientReport';
export { createDeferredTimers, type DeferredTimers } from './deferredTimers';
export { type CameraFacing, createCameraTrack, flipCamera } from './flipCamera';
export { errorName } from './localMedia';
export {
  checkRoomServerUrl,
  createMediaRoom,
  heedData,
  listenToRoom,
  MANUAL_SUBSCRIPTION,
  preloadRoomClient,
  stopTracksAndDisconnect,
} from './mediaRoom';
export { disconnectOutcome, type MediaKey, type MediaKind, type RoomPhase } from './meetingRoom';
export {
  isTimeLimitEnd,
  parseTimeLimitWarning,
  type TimeLimitWarning,
  useOnSocketConnect,
  useTimeLimitWarning,
  watchMeetingEnd,
} from './meetingWatchers';
export { liveKitReconnectPolicy } from './reconnectPolicy';
export { buildRoomSession, type RoomSession } from './roomSession';
export { type AudioUnlock, useAudioUnlock } from './useAudioUnlock';
export { useCallDuration } from './useCallDuration';
export { type DeclaredLanguages, useDeclaredLanguages } from './useDeclaredLanguages';
export { useKeepScreenAwake } from './useKeepScreenAwake';
export { useLatest } from './useLatest';
export { type LiveKitRoom, useLiveKitRoom } from './useLiveKitRoom';
export { type MeetingRoomJoin, type MeetingRoomOptions, useMeetingRoom } from './useMeetingRoom';
export { type MeetingRoomEvents, useMeetingRoomEvents } from './useMeetingRoomEvents';
export { type MicrophoneHandlers, useMicrophoneWatch } from './useMicrophoneWatch';
export { ROOM_PARTICIPANT_EVENTS, useRemoteParticipants } from './useRemoteParticipants';
