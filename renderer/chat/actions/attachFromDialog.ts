import i18next from 'i18next';
import { createQueue, maxFilesPerPick, useMessagesStore } from '../../conversations';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { base64ToBytes } from '../../core/helpers';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { saveDialogFilterTexts } from '../helpers';
import {
  attachmentSizeLimit,
  isAllowedFileKind,
  isAttachmentSizeAllowed,
  MAX_IMAGE_SOURCE_BYTES,
} from '../previews';
import type { AttachmentSource } from '../types';
import { fileNameOf, formatMegabytes, pickedFileType } from './fileNames';
import { type ChatTarget, isSenderSignedIn, refuseSize, sendPickedFile } from './sendPickedFile';

/** One at a time: nothing in what is told of the progress says which video it belongs to. */
const takeCompressor = createQueue(1);

/** Lets the person choose files. Answers their paths. Never rejects. */
export async function chooseFiles(source: AttachmentSource): Promise<string[]> {
  logger.messaging.log('[ChatScreen] Adjuntando archivo tipo:', source);
  if (!hasDesktop()) {
    logger.messaging.error('[ChatScreen] Sin acceso a los archivos del equipo');
    return [];
  }
  try {
    return await choosePaths(source);
  } catch (error) {
    tellNothingSent(error);
    return [];
  }
}

/** One after the other. What could not be sent is told to the person. */
export async function sendChosenFiles(
  target: ChatTarget,
  paths: string[],
  replyToId: string | null,
): Promise<void> {
  try {
    let unreadable = 0;
    for (const path of paths) {
      if (!isSenderSignedIn(target)) return;
      if (!(await sendPath(target, path, replyToId))) unreadable += 1;
    }
    if (unreadable > 0) showErrorNotice(i18next.t('files.uploadErrors.processingError'));
  } catch (error) {
    tellNothingSent(error);
  }
}

function tellNothingSent(error: unknown): void {
  logger.messaging.error('[ChatScreen] Error adjuntando archivo:', error);
  showErrorNotice(i18next.t('files.uploadErrors.noFile'));
}

async function choosePaths(source: AttachmentSource): Promise<string[]> {
  const { openImageDialog, openDocumentDialog } = desktopApi;
  const open = source === 'gallery' ? openImageDialog : openDocumentDialog;
  const answer = await open(saveDialogFilterTexts());
  const paths = answer.success ? answer.filePaths : [];
  if (paths.length === 0) {
    logger.messaging.log('[ChatScreen] Usuario canceló el selector de archivos');
    return [];
  }
  logger.messaging.log('[ChatScreen] Archivos seleccionados:', paths);
  if (paths.length > maxFilesPerPick) refuseMore();
  return paths.slice(0, maxFilesPerPick);
}

export function refuseMore(): void {
  showErrorNotice(i18next.t('files.uploadErrors.tooManyAtOnce', { max: maxFilesPerPick }));
}

/** False when it could not be read. What is refused has been told to the person. */
async function sendPath(
  target: ChatTarget,
  path: string,
  replyToId: string | null,
): Promise<boolean> {
  const name = fileNameOf(path);
  const type = pickedFileType(name);
  if (isAllowedFileKind(name, type) !== true) {
    logger.messaging.warn('[ChatScreen] Fichero descartado por su tipo:', type);
    showErrorNotice(i18next.t('files.uploadErrors.invalidFileType'));
    return true;
  }
  const chosen: FileOnDisk = { path, name, type, size: await sizeOf(path) };
  if (!type.startsWith('video/')) {
    return sendContent(target, chosen, { replyToId, bubbleId: null });
  }

  const { pintarBurbujaDePreparacion, soltarBurbujaDePreparacion } = useMessagesStore.getState();
  const bubbleId = pintarBurbujaDePreparacion(
    target.isGroup ? { groupId: target.id } : { receiverId: target.id },
    // Only tells what is being prepared: nothing can be loaded from there.
    { ...chosen, uri: `local-file://${path}` },
  );
  const video = await takeCompressor(() => compress(chosen, bubbleId));
  try {
    return await sendContent(target, video, { replyToId, bubbleId });
  } finally {
    // The store has taken the bubble of a sent file away already.
    if (bubbleId) soltarBurbujaDePreparacion(bubbleId);
  }
}

interface FileOnDisk {
  path: string;
  name: string;
  type: string;
  /** In bytes. */
  size: number;
  /** Of a compressed copy, which goes once it has been read. */
  tempName?: string;
}

async function sendContent(
  target: ChatTarget,
  content: FileOnDisk,
  { replyToId, bubbleId }: { replyToId: string | null; bubbleId: string | null },
): Promise<boolean> {
  const { name, type, size } = content;
  if (!isSenderSignedIn(target)) {
    discard(content);
    return true;
  }
  const isPicture = type.startsWith('image/');
  const isSizeAllowed = isPicture
    ? size > 0 && size <= MAX_IMAGE_SOURCE_BYTES
    : isAttachmentSizeAllowed(size, type);
  if (!isSizeAllowed) {
    logger.messaging.warn('[ChatScreen] Fichero descartado por tamaño:', formatMegabytes(size));
    refuseSize(name, size, isPicture ? MAX_IMAGE_SOURCE_BYTES : attachmentSizeLimit(type));
    discard(content);
    return true;
  }
  const read = await desktopApi.readFileAsBase64(content.path);
  discard(content);
  if (!read.success) {
    logger.messaging.error('[ChatScreen] Error leyendo archivo:', read.error);
    return false;
  }
  const file = new File([base64ToBytes(read.data)], name, { type });
  if (await sendPickedFile(target, file, replyToId, bubbleId)) {
    logger.messaging.log('[ChatScreen] Archivo enviado:', name);
  }
  return true;
}

/** The video itself where it can't be made smaller. */
async function compress(video: FileOnDisk, bubbleId: string | null): Promise<FileOnDisk> {
  const { avanzarLaPreparacion } = useMessagesStore.getState();
  const stopWatching = desktopApi.alComprimirVideo((percent) => {
    if (bubbleId && percent !== undefined) avanzarLaPreparacion(bubbleId, percent);
  });
  try {
    const answer = await desktopApi.comprimirVideo(video.path);
    if (!answer.success) throw new Error(answer.error);
    const { filePath: path, tempName } = answer;
    const size = (await sizeOf(path)) || video.size;
    logger.messaging.log('[ChatScreen] Vídeo comprimido antes de subir:', video.size, size);
    // Whatever it was before, the copy is an MP4.
    const name = `${video.name.replace(/\.[^.]*$/, '')}.mp4`;
    return { path, name, type: 'video/mp4', size, tempName };
  } catch (error) {
    logger.messaging.warn(
      '[ChatScreen] No se pudo comprimir el vídeo, se sube el original:',
      error,
    );
    return video;
  } finally {
    stopWatching();
  }
}

function discard({ tempName }: FileOnDisk): void {
  if (tempName) desktopApi.descartarVideoComprimido(tempName).catch(() => {});
}

async function sizeOf(path: string): Promise<number> {
  const answer = await desktopApi.getFileSize(path);
  return answer.success ? answer.size : 0;
}
