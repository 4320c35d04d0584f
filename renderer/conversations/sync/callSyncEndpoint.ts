import { API_URL, SYNC_TIMEOUT_MS } from '../../core/constants';
import { logger } from '../../core/log';
import { asRecord, fetchFile, safeJsonParse, serviceHeaders } from '../../core/net';
import { getAuthToken } from '../../core/session';
import { readInPieces } from '../files';
import type { SyncResponse } from './syncAnswer';

export const FULL_SYNC = '*';
export const SYNC_TOKEN_INVALID = 'SYNC_TOKEN_INVALID';

export interface SyncOptions {
  messagesLimit?: number;
  includeMediaMetadata?: boolean;
  conversationsCursor?: string | null;
  /** Conversations on each page. */
  pageSize?: number;
}

/** Rejects with `SYNC_TOKEN_INVALID` when the service doesn't know the token, or no longer. */
export async function callSyncEndpoint(
  syncToken: string,
  resourceTypes: string[],
  options: SyncOptions = {},
): Promise<SyncResponse> {
  try {
    if (!getAuthToken()) throw new Error('No hay token de autenticacion');
    const { messagesLimit = 50, includeMediaMetadata = true, pageSize = 100 } = options;
    const { conversationsCursor = null } = options;
    const answer = await fetchFile(
      `${API_URL}/sync`,
      {
        method: 'POST',
        headers: serviceHeaders(),
        body: JSON.stringify({
          sync_token: syncToken,
          resource_types: resourceTypes,
          options: { messagesLimit, includeMediaMetadata, conversationsCursor, pageSize },
        }),
      },
      SYNC_TIMEOUT_MS,
    );
    // On a slow line the messages of years take as long as they keep coming.
    const body = safeJsonParse(await (await readInPieces(answer)).text());
    if (!answer.ok) throw readRefusal(answer.status, body);
    if (!body) throw new Error('No se recibio respuesta del servidor');
    return (asRecord(body).data ?? body) as SyncResponse;
  } catch (error) {
    logger.messaging.error('[SyncService] Error llamando /api/sync:', error);
    throw error;
  }
}

function readRefusal(status: number, body: unknown): Error {
  const { error, message } = asRecord(body);
  const isTokenInvalid = error === SYNC_TOKEN_INVALID || status === 410;
  return new Error(isTokenInvalid ? SYNC_TOKEN_INVALID : `${message || `HTTP ${status}`}`);
}
