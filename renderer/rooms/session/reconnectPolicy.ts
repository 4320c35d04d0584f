import type { ReconnectPolicy } from 'livekit-client';
import { LIVEKIT_MAX_RECONNECT_DELAY, LIVEKIT_RECONNECT_DELAYS } from '../../core/constants';
import { logger } from '../../core/log';

const JITTER_MS = 1000;

/** Never gives up by itself. */
export const liveKitReconnectPolicy: ReconnectPolicy = {
  nextRetryDelayInMs({ retryCount }) {
    const delay = LIVEKIT_RECONNECT_DELAYS[retryCount] ?? LIVEKIT_MAX_RECONNECT_DELAY;
    // After a failure of the server not everybody comes back in the same instant.
    const jitter = retryCount > 1 ? Math.random() * JITTER_MS : 0;
    logger.livekit.debug(`Reintento ${retryCount + 1} en ${delay + jitter} ms`);
    return delay + jitter;
  },
};
