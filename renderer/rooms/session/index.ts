export { type CallSession, type CallSource, MeetingSource } from './callSource';
export { useFleetingValue, useTurnOnCount } from './changingValues';
export { sendClientReport } from './clientReport';
export { createDeferredTimers } from './deferredTimers';
export { enterRoom, type RoomStay } from './enterRoom';
export { type CameraFacing, flipCamera } from './flipCamera';
export {
  checkRoomServerUrl,
  heedData,
  listenToRoom,
  preloadRoomClient,
  stopSharingScreen,
} from './mediaRoom';
export { disconnectOutcome } from './meetingRoom';
export { useOnSocketConnect, useTimeLimitWarning, watchMeetingEnd } from './meetingWatchers';
export { openForSpeaking, type SpokenCallDevices } from './openForSpeaking';
export { type DeviceTrouble, type MediaKind, OwnDevices } from './ownDevices';
export { liveKitReconnectPolicy } from './reconnectPolicy';
export { parsePermissionEvent, parseRoleEvent } from './rightsEvents';
export { buildRoomSession, type RoomSession } from './roomSession';
export { tellDeviceTrouble } from './tellDeviceTrouble';
export { useAudioUnlock } from './useAudioUnlock';
export { useCallDuration } from './useCallDuration';
export { useDeclaredLanguages } from './useDeclaredLanguages';
export { useLatest } from './useLatest';
export { useLiveKitRoom } from './useLiveKitRoom';
export { useMeetingRoom } from './useMeetingRoom';
export { type MeetingRoomEvents, useMeetingRoomEvents } from './useMeetingRoomEvents';
export { useOwnDevices } from './useOwnDevices';
export { useRemoteParticipants } from './useRemoteParticipants';
