export type { MeetingChat } from './chat';
export type { MeetingFiles } from './files';
export { addGuestPage } from './guestPage';
export { createMeetings, type Meetings } from './meetings';
export type { MeetingSync } from './sync';
export type { Visitor, Visitors } from './visitors';
