export { clearUnwritten } from './listChats';
export type { CalendarView, MeetingsState } from './meetingsState';
export { forgetMeetingsStore, MeetingsStore } from './meetingsStore';
export * from './scheduleWindow';
