export { MeetingComposer } from './MeetingComposer';
