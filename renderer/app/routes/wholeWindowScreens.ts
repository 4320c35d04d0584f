export {
  CallScreen,
  GroupCallScreen,
  IncomingGroupCall,
  LocalTranslationScreen,
  StartingGroupCall,
  StartingVideoCall,
  VideoCallScreen,
  WaitingForGroupCall,
} from '../../calls';
export { MeetingRoomScreen } from '../../meetings';
