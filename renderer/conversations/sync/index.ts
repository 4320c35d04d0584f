export { syncKeyNames } from './syncKeyNames';
export { syncService } from './syncService';
