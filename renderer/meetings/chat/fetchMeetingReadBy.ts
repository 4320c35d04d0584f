import { logger } from '../../core/log';
import { asList, asRecord, getRequestToken, nonEmptyText, requestService } from '../../core/net';
import { parseTimeValue } from '../../rooms';

const MEETING_READ_BY_TIMEOUT_MS = 8000;

export interface MeetingReadReceipt {
  userId: string;
  readAt?: number;
}

/** Who has read a message of a meeting; null when the service doesn't tell. Never rejects. */
export async function fetchMeetingReadBy(messageId: string): Promise<MeetingReadReceipt[] | null> {
  try {
    const answer = await requestService(`/messages/${encodeURIComponent(messageId)}/read-by`, {
      token: await getRequestToken(),
      timeoutMs: MEETING_READ_BY_TIMEOUT_MS,
    });
    if (!answer.ok) return null;
    const { read_by } = asRecord(await answer.json());
    return asList(read_by).flatMap((receipt) => {
      const { user_id, read_at } = asRecord(receipt);
      const userId = nonEmptyText(user_id);
      return userId ? [{ userId, readAt: parseTimeValue(read_at) }] : [];
    });
  } catch (error) {
    logger.messaging.warn('[ChatReunión] No se pudo preguntar quién leyó el mensaje:', error);
    return null;
  }
}
