export { MeetingRoomScreen } from './MeetingRoomScreen';
export type { MeetingRoomEntry, MeetingWindowEntry } from './roomEntry';
