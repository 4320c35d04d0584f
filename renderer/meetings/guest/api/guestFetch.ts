import { API_URL } from '../../../core/constants';
import type { WireObject } from '../../../core/meetings';
import { asRecord, fetchWithTimeout, nonEmptyText, serviceHeaders } from '../../../core/net';

/** Never thrown: whoever asks reads the reason in `error`. */
export interface GuestCallResult<Data> {
  success: boolean;
  data?: Data;
  /** The service's code, or one of this page's own. */
  error?: string;
  message?: string;
  /** Absent when no answer came. */
  status?: number;
}

export interface GuestRequest<Data> {
  method?: 'POST';
  body?: object;
  guestJwt?: string;
  /** Without it the answer's content doesn't matter. */
  read?(payload: WireObject, whole: WireObject): Data;
  /** The object inside the answer that `read` gets first. */
  part?: string;
}

export const GUEST_TIMEOUT_MS = 15_000;

/** Whether the service didn't answer, or wasn't well: the next question may fare better. */
export function isOutOfReach({ error, status = 0 }: GuestCallResult<unknown>): boolean {
  const isUnanswered = error === 'SERVER_UNREACHABLE' || error === 'SERVER_TIMEOUT';
  return isUnanswered || status === 429 || status >= 500;
}

/** A guest has no session: nothing is tried again, and no refusal signs anybody out. */
export async function guestFetch<Data = void>(
  path: string,
  { method, body, guestJwt, read, part }: GuestRequest<Data> = {},
): Promise<GuestCallResult<Data>> {
  try {
    return await fetchWithTimeout(
      API_URL + path,
      { method, headers: serviceHeaders(guestJwt ?? null), body: body && JSON.stringify(body) },
      async (answer) => {
        const envelope = asRecord(await answer.json().catch(() => null));
        const { status } = answer;
        if (!answer.ok || envelope.success !== true) {
          const error = nonEmptyText(envelope.error) ?? `HTTP_${status}`;
          return { success: false, error, message: nonEmptyText(envelope.message), status };
        }
        const payload = (envelope.data ?? envelope) as WireObject;
        const wanted = part ? payload[part] : payload;
        if (part && (typeof wanted !== 'object' || wanted === null)) {
          return { success: false, error: 'MEETING_BAD_RESPONSE' };
        }
        return { success: true, data: read?.(wanted, payload), status };
      },
      GUEST_TIMEOUT_MS,
    );
  } catch (failure) {
    const isTimeout = (failure as Error | null)?.name === 'TimeoutError';
    return { success: false, error: isTimeout ? 'SERVER_TIMEOUT' : 'SERVER_UNREACHABLE' };
  }
}
