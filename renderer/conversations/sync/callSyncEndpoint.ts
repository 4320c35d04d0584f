import { SYNC_TIMEOUT_MS } from '../../core/constants';
import { logger } from '../../core/log';
import { asRecord, requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';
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
    const answer = await requestService('/sync', {
      method: 'POST',
      body: {
        sync_token: syncToken,
        resource_types: resourceTypes,
        options: { messagesLimit, includeMediaMetadata, conversationsCursor, pageSize },
      },
      timeoutMs: SYNC_TIMEOUT_MS,
    });
    if (!answer.ok) throw await readRefusal(answer);
    const body: unknown = await answer.json();
    if (!body) throw new Error('No se recibio respuesta del servidor');
    return (asRecord(body).data ?? body) as SyncResponse;
  } catch (error) {
    logger.messaging.error('[SyncService] Error llamando /api/sync:', error);
    throw error;
  }
}

async function readRefusal(answer: Response): Promise<Error> {
  const { error, message } = asRecord(await answer.json().catch(() => null));
  const isTokenInvalid = error === SYNC_TOKEN_INVALID || answer.status === 410;
  return new Error(isTokenInvalid ? SYNC_TOKEN_INVALID : `${message || `HTTP ${answer.status}`}`);
}
