import { logger } from '../../core/log';

/** Passes the failure on to who has to decide. */
export async function logFailure<Value>(
  complaint: string,
  work: () => Promise<Value>,
): Promise<Value> {
  try {
    return await work();
  } catch (error) {
    logger.messaging.error(complaint, error);
    throw error;
  }
}
