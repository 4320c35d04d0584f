export { type MeetingRef, parseMeetingRef } from './meetingEvents';
export { parseInviteToken, parseMeetingCode } from './meetingLinks';
export type * from './meetingRecords';
export type * from './meetingsAdapter';
export * from './meetingValues';
