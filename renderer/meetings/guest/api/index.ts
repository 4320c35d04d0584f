export { checkAdmission, isDenialForMe } from './admissions';
export {
  fetchPublicMeeting,
  guestJoin,
  pollGuestToken,
  requestGuestToken,
  sendGuestLeave,
} from './guestCalls';
export { readGuestChoices, saveGuestChoices } from './guestChoices';
export { type GuestCallResult, isOutOfReach } from './guestFetch';
export { type GuestMeetingInfo, type RenewedPass, readRefreshedGuestJwt } from './guestRecords';
export { type PassState, usePassState } from './usePassState';
