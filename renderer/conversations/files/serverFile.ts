import type { MessageRow } from '../../../bridge';
import { API_FILES_DOWNLOAD } from '../../core/constants';
import { logger } from '../../core/log';
import { authHeader, fetchFile, fetchWithTimeout, resolveMediaUrl } from '../../core/net';
import { readInPieces } from './readInPieces';

export type ServerFile =
  | { ok: true; file: Blob }
  /** Another host's, or none at all. It was not asked, and did not learn who reads the message. */
  | { ok: false; reason: 'not-ours' }
  /** `address` is where it should have been. */
  | { ok: false; reason: 'signed-out' | 'gone'; address: string }
  /** With the status of the answer, or with the failure of the request. */
  | { ok: false; reason: 'failed'; address: string; cause: unknown };

/** Fetches a file that a message names. The session's token goes along, to the service alone. */
export async function fetchServerFile(
  reference: string | null | undefined,
  groupId?: string | null,
): Promise<ServerFile> {
  const address = serverAddress(reference, groupId);
  if (!address) return { ok: false, reason: 'not-ours' };
  try {
    const headers = await authHeader();
    if (!headers.Authorization) return { ok: false, reason: 'signed-out', address };
    const answer = await fetchFile(address, { headers });
    if (answer.ok) return { ok: true, file: await readInPieces(answer) };
    if (answer.status === 404) return { ok: false, reason: 'gone', address };
    return { ok: false, reason: 'failed', address, cause: answer.status };
  } catch (cause) {
    return { ok: false, reason: 'failed', address, cause };
  }
}

/** Where the service keeps a file that is known by its id. */
export function fileReference(fileId: string): string {
  return `${API_FILES_DOWNLOAD}/${encodeURIComponent(fileId)}`;
}

/** What the views that ask show, in the words of the log. */
const CALLED = { VideoMessage: 'Video', DocumentMessage: 'Documento' };

/** Whether the service says that it no longer has a message's file. Never rejects. */
export async function isGoneFromServer(
  { file_url, file_id, group_id }: Pick<MessageRow, 'file_url' | 'file_id' | 'group_id'>,
  tag: keyof typeof CALLED,
): Promise<boolean> {
  const address =
    serverAddress(file_url, group_id) ??
    (file_id && serverAddress(fileReference(file_id), group_id));
  if (!address) return false;
  try {
    const headers = await authHeader();
    if (!headers.Authorization) return false;
    const { status } = await fetchWithTimeout(address, { method: 'HEAD', headers }, (it) => it);
    if (status === 404)
      logger.messaging.warn(`[${tag}] ${CALLED[tag]} no encontrado en servidor (404)`);
    return status === 404;
  } catch (error) {
    logger.messaging.error(`[${tag}] Error verificando ${CALLED[tag].toLowerCase()}:`, error);
    return false;
  }
}

/** A group's files are only for its members, so the service is told which group. */
function serverAddress(
  reference: string | null | undefined,
  groupId: string | null | undefined,
): string | undefined {
  const address = resolveMediaUrl(reference);
  if (!address || !groupId || address.startsWith('blob:')) return address;
  const url = new URL(address);
  url.searchParams.set('group_id', groupId);
  return url.href;
}
