export { GuestCredentialStore, type GuestPass } from './guestPasses';
export { type MeetingErrorCode, MeetingErrorCodes } from './meetingErrorCodes';
export * from './meetingEvents';
export {
  buildJoinUrl,
  formatMeetingCode,
  normalizePasscode,
  parseInviteToken,
  parseMeetingCode,
  safeDecodeUri,
} from './meetingLinks';
export type * from './meetingRecords';
export {
  canChangeRoleOf,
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
