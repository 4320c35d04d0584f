export { IncomingVideoCall } from './IncomingVideoCall';
export { StartingVideoCall } from './StartingVideoCall';
export { VideoCallScreen } from './VideoCallScreen';
