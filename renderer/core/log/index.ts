export { urlTemplate } from '../../../bridge';
export { createLogger, type Logger, logger } from './logger';
export { summariseForLog } from './summariseForLog';
