export { base64ToBytes } from './base64ToBytes';
export { foldForSearch } from './foldForSearch';
export { formatFileSize } from './formatFileSize';
export { isWindowActive } from './isWindowActive';
export { parseStoredJson } from './parseStoredJson';
export { refCountedSubscription } from './refCountedSubscription';
export { wait } from './wait';
export { withinTime } from './withinTime';
