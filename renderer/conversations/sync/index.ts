export { MEETINGS_LISTED_KEY, syncKeyNames } from './syncKeyNames';
export { syncService } from './syncService';
