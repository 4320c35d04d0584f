import i18next, { type ParseKeys } from 'i18next';
import { API_FILES_UPLOAD, API_URL } from '../../core/constants';
import { logger } from '../../core/log';
import { asRecord, authHeader, languageHeader, nonEmptyText, safeJsonParse } from '../../core/net';
import { AuthStore } from '../../core/session';
import { watchAccount } from '../../store';
import { validateFileSize } from './fileKinds';
import {
  contentOf,
  type FileProgress,
  type PickedFile,
  type UploadRefusal,
  type UploadResult,
} from './pickedFile';
import { createStallWatchdog } from './stalls';

const STALLED_AFTER_MS = 45_000;
const DEFAULT_WAIT_SECONDS = 60;
/** There is nobody to tell it to. */
const ACCOUNT_CHANGED = 'ACCOUNT_CHANGED';

const CODES_OF_STATUS: Partial<Record<number, string>> = {
  403: 'FORBIDDEN',
  413: 'FILE_TOO_LARGE',
};

type ProgressListener = (progress: FileProgress) => void;
type Upload = Extract<UploadResult, { success: true }>;

/** Hands a file to the service, for one person or for a group. Never rejects. */
export async function uploadFile(
  file: PickedFile,
  messageType: string,
  receiverId: string,
  onProgress?: ProgressListener,
  groupId?: string,
): Promise<UploadResult> {
  logger.messaging.log('📤 [FileService] Subiendo archivo:', file.name);
  // Pictures have been made smaller by then.
  const refusal = messageType === 'image' ? null : validateFileSize(file, messageType);
  if (refusal) return refusal;
  const isSameAccount = watchAccount();
  try {
    const content = await contentOf(file);
    if (!content) throw new Error('The content of the file is out of reach');
    const form = new FormData();
    form.append('file', content, file.name);
    form.append('message_type', messageType);
    if (groupId) form.append('group_id', groupId);
    else form.append('receiver_id', receiverId);
    const headers = { ...languageHeader(), ...(await authHeader()) };
    if (!isSameAccount()) return refused('', ACCOUNT_CHANGED);
    return await send(form, headers, onProgress);
  } catch (error) {
    logger.messaging.error('❌ [FileService] Error inesperado al subir archivo:', error);
    return { success: false, error: i18next.t('files.uploadErrors.uploadError') };
  }
}

/** Only this kind of request tells how far an upload has come. */
function send(
  form: FormData,
  headers: Record<string, string>,
  onProgress: ProgressListener | undefined,
): Promise<UploadResult> {
  return new Promise((resolve) => {
    const request = new XMLHttpRequest();
    const finish = (result: UploadResult) => {
      watchdog.parar();
      stopWatching();
      resolve(result);
    };
    const isSameAccount = watchAccount();
    const stopWatching = AuthStore.subscribe(() => {
      if (isSameAccount()) return;
      finish(refused('', ACCOUNT_CHANGED));
      request.abort();
    });
    const watchdog = createStallWatchdog(STALLED_AFTER_MS, () => {
      logger.messaging.error('❌ [FileService] Subida sin progreso 45s, abortando');
      finish(connectionFailure('TIMEOUT'));
      request.abort();
    });
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      watchdog.rearmar();
      if (!lengthComputable) return;
      onProgress?.({ loaded, total, percentage: Math.round((loaded / total) * 100) });
    };
    request.onload = () => finish(readAnswer(request));
    request.onerror = () => finish(connectionFailure('NETWORK_ERROR'));
    request.open('POST', API_URL + API_FILES_UPLOAD);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    watchdog.rearmar();
    request.send(form);
  });
}

function readAnswer(request: XMLHttpRequest): UploadResult {
  const { status, responseText } = request;
  const body = safeJsonParse(responseText);
  if (status >= 200 && status < 300) {
    if (body) return readUpload(asRecord(body));
    logger.messaging.error('❌ [FileService] El servidor contestó 2xx con algo que no es JSON');
    return connectionFailure('RESPUESTA_ILEGIBLE');
  }
  // Without JSON something before the service has answered.
  const isBreak = !body && (status >= 500 || status === 408 || status === 429);
  const refusal = isBreak
    ? refused(i18next.t('files.uploadErrors.serverError'), 'SERVER_ERROR')
    : readRefusal(
        body ? asRecord(body) : { error: CODES_OF_STATUS[status] },
        request.getResponseHeader('Retry-After'),
      );
  logger.messaging.error('❌ [FileService] Subida rechazada:', status, refusal);
  return refusal;
}

function readUpload(body: Record<string, unknown>): UploadResult {
  const { file_id, file_url, thumbnail_url, metadata, expires_at } = body as unknown as Upload;
  return {
    success: true,
    file_id,
    file_url,
    thumbnail_url: thumbnail_url || null,
    metadata,
    expires_at,
  };
}

function readRefusal(body: Record<string, unknown>, retryAfter: string | null): UploadRefusal {
  const { error, message, retry_after } = body;
  const errorCode = nonEmptyText(error) ?? 'UPLOAD_ERROR';
  const waitSeconds = Number(retry_after) || Number(retryAfter) || undefined;
  const text = uploadErrorText(errorCode, nonEmptyText(message), waitSeconds);
  return { ...refused(text, errorCode), ...(waitSeconds && { waitSeconds }) };
}

function connectionFailure(errorCode: string): UploadRefusal {
  return refused(i18next.t('files.uploadErrors.connection'), errorCode);
}

/** Nothing is wrong with the file. */
export function isBrokenUpload({ errorCode = '' }: UploadRefusal): boolean {
  return ['NETWORK_ERROR', 'TIMEOUT', 'RESPUESTA_ILEGIBLE', 'SERVER_ERROR'].includes(errorCode);
}

function refused(error: string, errorCode: string): UploadRefusal {
  return { success: false, error, errorCode };
}

/** What a refusal says to the person. Of some, the service knows more than a fixed text can tell. */
export function uploadErrorText(
  code: string,
  serverMessage?: string,
  waitSeconds?: number,
): string {
  if (serverMessage && ['FILE_TOO_LARGE', 'INVALID_FILE'].includes(code)) return serverMessage;
  const name = code.toLowerCase().replace(/_([a-z])/g, (_match, letter) => letter.toUpperCase());
  const key = `files.uploadErrors.${name}`;
  if (i18next.exists(key)) {
    return i18next.t(key as ParseKeys, { seconds: waitSeconds ?? DEFAULT_WAIT_SECONDS });
  }
  return serverMessage || i18next.t('files.uploadErrors.unknown');
}
