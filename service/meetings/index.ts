export type { MeetingChat } from './chat';
export type { MeetingFiles } from './files';
export { createMeetings, type Meetings } from './meetings';
export type { Visitor, Visitors } from './visitors';
