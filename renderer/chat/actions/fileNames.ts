import { formatFileSize } from '../../core/helpers';

const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  heic: 'image/heic',
  heif: 'image/heif',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  avi: 'video/x-msvideo',
  webm: 'video/webm',
  m4v: 'video/x-m4v',
  mkv: 'video/x-matroska',
  pdf: 'application/pdf',
  doc: 'application/msword',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xls: 'application/vnd.ms-excel',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  ppt: 'application/vnd.ms-powerpoint',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  txt: 'text/plain',
  csv: 'text/csv',
  zip: 'application/zip',
  rar: 'application/x-rar-compressed',
};

/** Recordings are sent, never chosen. */
const SENT_TYPES: Record<string, string> = {
  ...TYPES,
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  m4a: 'audio/mp4',
};

export const UNKNOWN_TYPE = 'application/octet-stream';

/** The type of a file that somebody chose on this computer. */
export function pickedFileType(name: string): string {
  return TYPES[extensionOf(name)] ?? UNKNOWN_TYPE;
}

/** The type of a file that was sent before, for messages that don't tell it. */
export function sentFileType(name: string): string {
  return SENT_TYPES[extensionOf(name)] ?? UNKNOWN_TYPE;
}

/** On any system. */
export function fileNameOf(path: string): string {
  return path.split(/[/\\]/).at(-1) ?? '';
}

/** "1.5 MB" */
export function formatMegabytes(bytes: number): string {
  return formatFileSize(bytes, { decimals: 1, unit: 'MB' });
}

function extensionOf(name: string): string {
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase();
}
