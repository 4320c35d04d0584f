export { urlTemplate } from '../../../bridge';
export { logFailure } from './logFailure';
export { createLogger, type Logger, logger } from './logger';
export { summariseForLog } from './summariseForLog';
