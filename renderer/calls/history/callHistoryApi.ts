/*
 * Fetches one page of the call history and gives it a shape that the screens can work with.
 * historyQuery writes the query string, and fetchCallHistory sends it and checks the answer.
 * Paging goes by cursor: the next_cursor of one page is the cursor to ask the following one with.
 */
import { logger } from '../../core/log';
import { apiClient, asRecord, asRecords, finiteNumber, nonEmptyText } from '../../core/net';

export interface CallPerson {
  id: string;
  name: string;
  avatar_url: string | null;
}

/** A call as the service tells of it; what does not concern its kind may be missing. */
export interface CallHistoryEntry {
  id: string;
  is_group?: boolean;
  /** This person placed it. */
  outgoing?: boolean;
  /** The other person of a call between two. */
  with?: CallPerson | null;
  created_by?: CallPerson | null;
  /** Of a call with a group. */
  participants?: CallPerson[] | null;
  status?: string;
  answered_at?: string | null;
  duration_seconds?: number | null;
  type?: 'audio' | 'video' | 'local_translation';
  translated?: boolean;
  group_id?: string | null;
  created_at?: string;
}

export interface CallHistoryQuery {
  limit?: number;
  cursor?: string;
  type?: string;
  status?: string;
  from?: number | string;
  to?: number | string;
}

export interface CallHistoryPage {
  calls: CallHistoryEntry[];
  limit: number;
  /** Empty on the last page. */
  next_cursor: string;
  /**
   * Tells the empty page of a failed request from a history without calls.
   */
  failed?: true;
}

const PAGE_SIZE = 25;

export async function fetchCallHistory(query: CallHistoryQuery): Promise<CallHistoryPage> {
  const askedLimit = query.limit ?? PAGE_SIZE;
  const { success, data } = await apiClient.get(`/calls/history?${historyQuery(query)}`);
  // An unsuccessful answer becomes an empty page marked as failed, so callers have to look at the
  // mark and not wait for an exception.
  if (!success || !data) {
    logger.call.warn('[CallHistory] No se pudo cargar el historial');
    return { calls: [], limit: askedLimit, next_cursor: '', failed: true };
  }
  // An unusable limit falls back to the one asked for, an unusable cursor to the empty one that
  // ends the paging. Of a call's own fields only the participants are put in order; the others
  // pass as they came, whatever the type says.
  const { calls, limit, next_cursor } = asRecord(data);
  return {
    calls: asRecords(calls).map(
      (call) =>
        ({ ...call, participants: asRecords(call.participants) }) as unknown as CallHistoryEntry,
    ),
    limit: finiteNumber(limit) ?? askedLimit,
    next_cursor: nonEmptyText(next_cursor) ?? '',
  };
}

export function historyQuery(query: CallHistoryQuery): string {
  const { limit = PAGE_SIZE, cursor, type, status, from, to } = query;
  const fields = Object.entries({ limit, cursor, type, status, from, to });
  // Only undefined and empty text are left out, so a from of 0 is sent. An empty cursor with the
  // type video gives limit=25&type=video.
  const given = fields.filter(([, value]) => value !== undefined && value !== '');
  return new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
}
