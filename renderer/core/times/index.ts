export { cachedDateTimeFormat, formatTimeHM, formatTimeHMS } from './dateTimeFormats';
export { formatClock } from './formatClock';
export { formatLastSeen } from './formatLastSeen';
export { learnServiceClock, toServiceTime } from './serviceClock';
