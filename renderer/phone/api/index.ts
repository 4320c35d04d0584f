export * from './callRecords';
export {
  IdempotencyKeyHolder,
  type IdempotencyKeyRecord,
  idempotencyKeyFor,
} from './idempotencyKeys';
export { type LatestAnswer, latestOnly } from './latestOnly';
export * from './numberRecords';
export { PhoneErrorText, type PhoneErrorTextProps } from './PhoneErrorText';
export type { PhoneApiFailure, PhoneApiResult } from './phoneApiResult';
export { type PhoneCallErrorCode, type PhoneErrorCode, phoneErrorCodes } from './phoneErrors';
export type { NumberNotice } from './phoneEvents';
export {
  type NumberChanges,
  type NumberOrder,
  type NumberSearch,
  type PhoneCallRequest,
  PhoneNumbersApi,
  type RequirementsCorrection,
} from './phoneNumbersApi';
export { PhoneNumbersApiContext, usePhoneNumbersApi } from './usePhoneNumbersApi';
