export { GuestCredentialStore, type GuestPass } from './guestPasses';
export { type KnownPasscode, withKnownPasscode } from './knownPasscode';
export { MeetingErrorCodes } from './meetingErrorCodes';
export * from './meetingEvents';
export {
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
