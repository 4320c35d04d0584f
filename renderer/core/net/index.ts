export {
  avatarAfter,
  isTrustedHost,
  resolveAvatarUrl,
  resolveFileUrl,
  resolveMediaUrl,
  usableAvatarUrl,
} from './addresses';
export {
  answerFields,
  asList,
  asRecords,
  asTexts,
  finiteNumber,
  nonEmptyText,
  readName,
  readText,
  readTime,
  refusalWords,
  trimmedText,
} from './answerFields';
export { apiClient, defaultRetryPolicy } from './apiClient';
export { type ApiResult, GOODBYE, hasAnswer, isVerdict, type RetryPolicy } from './apiResult';
export { beginOnce } from './beginOnce';
export { closeDeadConnections } from './closeDeadConnections';
export {
  ACCOUNT_DELETED,
  authHeader,
  decodeJwtPayload,
  getRequestToken,
  isAuthFailure,
  isUsableToken,
  learnServiceTime,
  reportRefusal,
  SESSION_CLOSED,
} from './credentials';
export { asRecord, safeJsonParse } from './json';
export { normaliseLanguageCode, parseLanguageCode } from './languageCodes';
export {
  languageHeader,
  requestService,
  type ServiceRequest,
  serviceHeaders,
} from './requestService';
export { retryDelay } from './retryDelay';
export { askServiceClock, watchServiceClock } from './serviceClockWatch';
export { summariseErrorBody } from './summariseErrorBody';
export { fetchFile, fetchWithTimeout, timedFetch } from './timedFetch';
export { type WishOptions, wish } from './wishes';
