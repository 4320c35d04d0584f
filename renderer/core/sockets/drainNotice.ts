import { asRecord, finiteNumber } from '../net';

const DEFAULT_WAIT_MS = 1000;
const MAX_WAIT_MS = 30_000;

/** The service goes away for a while, and says when to come back. */
export interface DrainNotice {
  esperarMs: number;
  reason: string;
  /** It took the person's call with it. */
  laLlamadaSeAcabo: boolean;
}

/** Null for anything else. */
export function parseDrainNotice(payload: unknown): DrainNotice | null {
  const { code, retry_after_ms, reason } = asRecord(payload);
  if (code !== 'CALL_SERVICE_DRAINING') return null;
  const waitMs = finiteNumber(retry_after_ms) ?? 0;
  return {
    esperarMs: waitMs > 0 ? Math.min(waitMs, MAX_WAIT_MS) : DEFAULT_WAIT_MS,
    reason: String(reason ?? ''),
    laLlamadaSeAcabo: reason === 'drain_timeout',
  };
}
