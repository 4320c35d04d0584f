export {
  cachedDateTimeFormat,
  formatDate,
  formatDayAndTime,
  formatTimeHM,
  formatTimeHMS,
} from './dateTimeFormats';
export { formatClock } from './formatClock';
export { formatLastSeen } from './formatLastSeen';
export { localTimeZone } from './localTimeZone';
export { ageOfMessage, learnServiceClock, SAME_CLOCK_MS, serviceNow } from './serviceClock';
