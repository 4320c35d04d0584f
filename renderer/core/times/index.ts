export { cachedDateTimeFormat, formatTimeHM } from './dateTimeFormats';
export { formatLastSeen } from './formatLastSeen';
