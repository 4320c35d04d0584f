export { cachedDateTimeFormat, formatTimeHM, formatTimeHMS } from './dateTimeFormats';
export { formatLastSeen } from './formatLastSeen';
