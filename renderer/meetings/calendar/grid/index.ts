export { MeetingTimeGrid } from './MeetingTimeGrid';
