import i18next from 'i18next';
import { createQueue, fileService, maxFilesPerPick, useMessagesStore } from '../../conversations';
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
import {
  type ChatTarget,
  isSenderSignedIn,
  placeOf,
  prepareFile,
  refuseSize,
} from './sendingFiles';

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

/** What could not be sent is told to the person. */
export async function sendChosenFiles(
  target: ChatTarget,
  paths: string[],
  replyToId: string | null,
): Promise<void> {
  try {
    const chosen = await Promise.all(paths.map(describe));
    if (!isSenderSignedIn(target)) return;
    const files = chosen.filter(isAccepted).map((file) => ({
      name: file.name,
      size: file.size,
      type: file.type,
      repliedToId: replyToId,
      open: (onPrepared: (percent: number) => void) => openChosen(target, file, onPrepared),
    }));
    await useMessagesStore.getState().sendFiles(placeOf(target), files);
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

interface FileOnDisk {
  path: string;
  name: string;
  type: string;
  /** In bytes. */
  size: number;
  /** Of a compressed copy, which goes once it has been read. */
  tempName?: string;
}

async function describe(path: string): Promise<FileOnDisk> {
  const name = fileNameOf(path);
  return { path, name, type: pickedFileType(name), size: await sizeOf(path) };
}

/** What is refused has been told to the person. A video may still become small enough. */
function isAccepted(file: FileOnDisk): boolean {
  if (isAllowedFileKind(file.name, file.type) === true) {
    return file.type.startsWith('video/') || isSmallEnough(file);
  }
  logger.messaging.warn('[ChatScreen] Fichero descartado por su tipo:', file.type);
  showErrorNotice(i18next.t('files.uploadErrors.invalidFileType'));
  return false;
}

function isSmallEnough({ name, type, size }: FileOnDisk): boolean {
  const isPicture = fileService.getFileType(type) === 'image';
  const isSizeAllowed = isPicture
    ? size > 0 && size <= MAX_IMAGE_SOURCE_BYTES
    : isAttachmentSizeAllowed(size, type);
  if (isSizeAllowed) return true;
  logger.messaging.warn('[ChatScreen] Fichero descartado por tamaño:', formatMegabytes(size));
  refuseSize(name, size, isPicture ? MAX_IMAGE_SOURCE_BYTES : attachmentSizeLimit(type));
  return false;
}

/** Null when it can't be sent, which the person has been told. */
async function openChosen(
  target: ChatTarget,
  chosen: FileOnDisk,
  onPrepared: (percent: number) => void,
): Promise<File | null> {
  const isVideo = chosen.type.startsWith('video/');
  const content = isVideo ? await takeCompressor(() => compress(chosen, onPrepared)) : chosen;
  try {
    if (!isSenderSignedIn(target) || !isSmallEnough(content)) return null;
    const read = await desktopApi.readFileAsBase64(content.path);
    if (read.success) {
      const { name, type } = content;
      return await prepareFile(target, new File([base64ToBytes(read.data)], name, { type }));
    }
    logger.messaging.error('[ChatScreen] Error leyendo archivo:', read.error);
    if (isSenderSignedIn(target)) {
      showErrorNotice(i18next.t('files.uploadErrors.processingError'));
    }
    return null;
  } finally {
    discard(content);
  }
}

/** The video itself where it can't be made smaller. */
async function compress(
  video: FileOnDisk,
  onPrepared: (percent: number) => void,
): Promise<FileOnDisk> {
  const stopWatching = desktopApi.alComprimirVideo((percent) => {
    if (percent !== undefined) onPrepared(percent);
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
