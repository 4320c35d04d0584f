import { withinTime } from '../../core/helpers';
import { logger } from '../../core/log';

const LONGEST_WAIT_MS = 3000;

/** Nobody waits for a service that does not answer to get out of a call. The request goes on. */
export async function waitBrieflyFor(request: Promise<unknown> | undefined): Promise<void> {
  await withinTime(Promise.resolve(request), LONGEST_WAIT_MS).catch((error) =>
    logger.call.error('El servidor aún no sabe que la llamada acabó:', error),
  );
}
