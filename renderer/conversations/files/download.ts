import type { FileStatus } from '../../../bridge';
import { API_FILES_DOWNLOAD, API_URL } from '../../core/constants';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { authHeader, fetchFile, resolveMediaUrl } from '../../core/net';
import { currentAccountId } from '../../core/session';
import { keepFile, MessagesDatabase, takeKnownFile, watchAccount } from '../../store';
import type { FileProgress, LocalFileResult } from './pickedFile';
import { readInPieces } from './readInPieces';

interface Download {
  messageId: string;
  fileId: string;
  fileName: string;
  onProgress?: (progress: FileProgress) => void;
  groupId?: string | null;
  /** As the message tells it; without one, the service finds the file by its id. */
  fileUrl?: string | null;
}

const running = new Map<string, Promise<LocalFileResult>>();

/**
 * The file of a message: from this computer, where another message brought it already, else from the
 * service, once for all who ask at the same time.
 */
export function downloadFile(
  messageId: string,
  fileId: string,
  fileName: string,
  onProgress?: (progress: FileProgress) => void,
  groupId?: string | null,
  fileUrl?: string | null,
): Promise<LocalFileResult> {
  // What one account fetches is saved in its own folder; what a meeting's chat brings, no stored message names.
  const key = `${currentAccountId()} ${fileId} ${fileUrl ?? ''}`;
  const same = running.get(key);
  if (same) {
    logger.messaging.log('📥 [FileService] Descarga ya en progreso para:', fileId);
    return same;
  }
  const run = download({ messageId, fileId, fileName, onProgress, groupId, fileUrl }).finally(() =>
    running.delete(key),
  );
  running.set(key, run);
  return run;
}

async function download(file: Download): Promise<LocalFileResult> {
  const { messageId, fileId, fileName } = file;
  logger.messaging.log('📥 [FileService] Descargando archivo:', fileId);
  const database = MessagesDatabase.getInstance();
  const cuenta = currentAccountId();
  const isSameAccount = watchAccount();
  // The next account may hold the same message, with a file of its own. Those of a meeting's chat
  // aren't stored.
  const isStored = () => isSameAccount() && !file.fileUrl;
  const setStatus = async (status: FileStatus) => {
    if (isStored()) await database.updateFileStatus(messageId, status);
  };
  try {
    const known = isStored() && hasDesktop() && (await takeKnownFile(messageId, fileId));
    if (known && (await desktopApi.mediaFileExists(known)).exists) {
      return { success: true, localPath: known };
    }
    await setStatus('downloading');
    const content = await fetchContent(file, async (percentage) => {
      if (isStored()) await database.updateFileDownloadProgress(messageId, percentage);
    });
    if (!hasDesktop()) {
      logger.messaging.warn('⚠️ [FileService] Sin escritorio: dirección temporal del archivo');
      return { success: true, localPath: URL.createObjectURL(content) };
    }
    const saved = await desktopApi.saveMediaFile({
      buffer: new Uint8Array(await content.arrayBuffer()),
      fileId,
      fileName,
      mimeType: content.type,
      cuenta,
    });
    if (!saved.success || !saved.filePath) {
      throw new Error((!saved.success && saved.error) || 'Error guardando archivo');
    }
    logger.messaging.log('✅ [FileService] Archivo guardado en disco:', saved.filePath);
    // Where all these messages are deleted by now, the file goes, too.
    if (isStored() && !(await keepFile(messageId, fileId, saved.filePath))) {
      await database.updateFileLocalPath(messageId, saved.filePath);
    }
    return { success: true, localPath: saved.filePath };
  } catch (error) {
    logger.messaging.error('❌ [FileService] Error descargando archivo:', error);
    await setStatus('failed');
    return { success: false, error: 'Error descargando archivo' };
  }
}

async function fetchContent(
  { onProgress, ...file }: Download,
  storeProgress: (percentage: number) => Promise<void>,
): Promise<Blob> {
  const answer = await fetchFile(addressOf(file), { headers: await authHeader() });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const total = Number(answer.headers.get('content-length')) || 0;
  return readInPieces(answer, async (loaded) => {
    if (!onProgress || !total) return;
    const percentage = Math.round((loaded / total) * 100);
    await storeProgress(percentage);
    onProgress({ loaded, total, percentage });
  });
}

/** The session's token goes along, so it must be the service's own. */
function addressOf({ fileId, groupId, fileUrl }: Download): string {
  if (fileUrl) {
    const address = resolveMediaUrl(fileUrl);
    if (address) return address;
    logger.messaging.error('❌ [FileService] The URL in the message is not ours:', fileUrl);
    throw new Error('The address of the file is not on the service');
  }
  const address = `${API_URL}${API_FILES_DOWNLOAD}/${encodeURIComponent(fileId)}`;
  return groupId ? `${address}?group_id=${encodeURIComponent(groupId)}` : address;
}
