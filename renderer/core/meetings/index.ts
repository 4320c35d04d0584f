export { type MeetingErrorCode, MeetingErrorCodes } from './meetingErrorCodes';
export * from './meetingEvents';
export { parseInviteToken, parseMeetingCode } from './meetingLinks';
export type * from './meetingRecords';
export type * from './meetingsAdapter';
export * from './meetingValues';
