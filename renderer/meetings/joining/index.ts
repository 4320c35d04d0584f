export { JoinByCodeDialog } from './JoinByCodeDialog';
export { MeetingLinkScreen } from './MeetingLinkScreen';
export { MeetingPrejoinScreen } from './MeetingPrejoinScreen';
