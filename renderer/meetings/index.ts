export { MeetingsScreen } from './calendar';
export { MeetingChatScreen } from './chat';
export { MeetingComposer } from './composer';
export { MeetingDetailsScreen } from './details';
export { forgetMeetings } from './forgetMeetings';
export { MeetingLinkScreen, MeetingPrejoinScreen } from './joining';
export { ActasScreen, hasRecordingsToLose, MeetingRecorder } from './recordings';
export { MeetingRoomScreen, type MeetingWindowEntry } from './room';
export { MeetingsStore } from './store';
