export { forgetMeetings } from './forgetMeetings';
export { MeetingsStore } from './store';
