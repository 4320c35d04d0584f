export * from './callRecords';
export {
  IdempotencyKeyHolder,
  type IdempotencyKeyRecord,
  idempotencyKeyFor,
  keysOfAccounts,
} from './idempotencyKeys';
export * from './numberRecords';
export { PhoneErrorText } from './PhoneErrorText';
export {
  missingFieldsOf,
  type PhoneApiFailure,
  type PhoneApiResult,
  phoneFailure,
} from './phoneApiResult';
export type { PhoneCallErrorCode, PhoneErrorCode } from './phoneErrors';
export type { NumberNotice } from './phoneEvents';
export {
  type NumberChanges,
  type NumberOrder,
  type PhoneCallRequest,
  PhoneNumbersApi,
  type RequirementsCorrection,
} from './phoneNumbersApi';
export { PhoneNumbersApiContext, usePhoneNumbersApi } from './usePhoneNumbersApi';
