import { type Logger, logger } from './logger';

/** Logs a failure on its way to who has to decide. */
export async function logFailure<Value>(
  complaint: string,
  work: () => Promise<Value>,
  log: Logger = logger.messaging,
): Promise<Value> {
  try {
    return await work();
  } catch (error) {
    log.error(complaint, error);
    throw error;
  }
}
