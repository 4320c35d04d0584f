export { MeetingsScreen } from './calendar';
export { MeetingDetailsScreen } from './details';
export { forgetMeetings } from './forgetMeetings';
export { MeetingLinkScreen, MeetingPrejoinScreen } from './joining';
export { MeetingRoomScreen, type MeetingWindowEntry } from './room';
export { MeetingsStore } from './store';
