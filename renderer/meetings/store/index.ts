export type { CalendarView, MeetingsState } from './meetingsState';
export { forgetMeetingsStore, MeetingsStore } from './meetingsStore';
export * from './scheduleWindow';
