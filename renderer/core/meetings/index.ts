export { GuestCredentialStore, type GuestPass } from './guestPasses';
export { type MeetingErrorCode, MeetingErrorCodes } from './meetingErrorCodes';
export * from './meetingEvents';
export {
  buildJoinUrl,
  formatMeetingCode,
  joinCodeOfRoom,
  normalizePasscode,
  parseInviteToken,
  parseMeetingCode,
  safeDecodeUri,
} from './meetingLinks';
export type * from './meetingRecords';
export {
  canChangeRoleOf,
  followRole,
  isAllowedByControl,
  isMeetingControl,
  isOrganizerOrCopresenter,
  type MeetingStanding,
} from './meetingRights';
export type * from './meetingsAdapter';
export { MeetingsApi } from './meetingsApi';
export * from './meetingValues';
export {
  toMeetingJoin,
  toMeetingParticipantRecord,
  toMeetingPublicInfo,
  type WireObject,
} from './toMeetingRecords';
