export { syncKeyNames } from './syncKeyNames';
export { type SyncState, syncService } from './syncService';
