import i18next from 'i18next';
import type { MessageType } from '../../../bridge';
import { formatFileSize } from '../../core/helpers';
import { logger } from '../../core/log';
import type { PickedFile, UploadRefusal } from './pickedFile';

export type FileKind = 'image' | 'video' | 'audio' | 'document' | 'other';

const MEBIBYTE = 1024 * 1024;

/** In bytes. */
export const FILE_SIZE_LIMITS = {
  image: 16 * MEBIBYTE,
  video: 50 * MEBIBYTE,
  audio: 10 * MEBIBYTE,
  document: 20 * MEBIBYTE,
};

/** The most that one choice or one attachment takes. */
export const maxFilesPerPick = 20;

const ICONS: Record<string, string> = {
  image: 'image',
  video: 'videocam',
  audio: 'audiotrack',
  document: 'description',
};

/** What the engine can show. Of all others, such as phones' own format or scans, it would leave a grey field. */
const SHOWN_PICTURES = /^image\/(p?jpe?g|a?png|gif|webp|avif|(x-ms-)?bmp|x-icon|svg\+xml)\b/;

export function getFileType(mimeType: string): FileKind {
  const [family] = mimeType.split('/');
  if (family === 'image') return SHOWN_PICTURES.test(mimeType) ? 'image' : 'document';
  if (family === 'video' || family === 'audio') return family;
  return /pdf|document|text|sheet|presentation/.test(mimeType) ? 'document' : 'other';
}

/** Voice notes are known by their name: some recorders call their container a video. */
export function getMessageType(mimeType: string, fileName: string): MessageType {
  if (fileName.startsWith('voice_') && fileName.endsWith('.m4a')) {
    logger.messaging.log('🎤 [FileService] Mensaje de voz:', fileName);
    return 'audio';
  }
  const kind = getFileType(mimeType);
  return kind === 'other' ? 'document' : kind;
}

export function getFileIcon(kind: string): string {
  return ICONS[kind] ?? 'insert-drive-file';
}

export function shouldAutoDownload(kind: string): boolean {
  return ['image', 'video', 'audio'].includes(kind);
}

/** The refusal of a file that is too large for its kind. */
export function validateFileSize(
  { name, size }: Pick<PickedFile, 'name' | 'size'>,
  kind: string,
): UploadRefusal | null {
  const limit = Object.entries(FILE_SIZE_LIMITS).find(([limited]) => limited === kind)?.[1];
  if (limit === undefined || size <= limit) return null;
  const error = i18next.t('files.uploadErrors.fileTooLargeWithLimit', {
    name,
    size: formatFileSize(size),
    limit: formatFileSize(limit),
  });
  return { success: false, error, errorCode: 'FILE_TOO_LARGE' };
}
