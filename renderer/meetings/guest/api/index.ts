export { checkAdmission, isDenialForMe } from './admissions';
export {
  fetchPublicMeeting,
  guestJoin,
  pollGuestToken,
  requestGuestToken,
  sendGuestLeave,
} from './guestCalls';
export {
  forgetGuestDevices,
  readGuestChoices,
  readGuestDevices,
  saveGuestChoices,
  saveGuestDevices,
} from './guestChoices';
export { type GuestCallResult, isOutOfReach } from './guestFetch';
export { type GuestMeetingInfo, type RenewedPass, readRefreshedGuestJwt } from './guestRecords';
export { endOtherStays, offerPass, onStayOver } from './otherPages';
export { type PassState, usePassState } from './usePassState';
