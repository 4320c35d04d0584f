export type { CallQuality, CallRoomOptions, CallRoomState } from './callRoom';
export { createDeferredTimers, type DeferredTimers } from './deferredTimers';
export {
  checkRoomServerUrl,
  createMediaRoom,
  listenToRoom,
  MANUAL_SUBSCRIPTION,
  preloadRoomClient,
  stopTracksAndDisconnect,
} from './mediaRoom';
export { liveKitReconnectPolicy } from './reconnectPolicy';
export { useCallDuration } from './useCallDuration';
export { useKeepScreenAwake } from './useKeepScreenAwake';
export { type LiveKitRoom, useLiveKitRoom } from './useLiveKitRoom';
