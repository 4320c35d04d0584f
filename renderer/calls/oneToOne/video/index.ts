export { StartingVideoCall } from './StartingVideoCall';
export { VideoCallScreen } from './VideoCallScreen';
