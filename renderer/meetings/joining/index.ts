export { JoinByCodeDialog } from './JoinByCodeDialog';
export { joinErrorText } from './joinErrorText';
export { MeetingLinkScreen } from './MeetingLinkScreen';
export { MeetingPrejoinScreen } from './MeetingPrejoinScreen';
