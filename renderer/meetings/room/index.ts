export { MeetingRoomScreen } from './MeetingRoomScreen';
export { openMeetingWindow, showRunningMeeting } from './meetingWindow';
export type { MeetingRoomEntry, MeetingWindowEntry } from './roomEntry';
