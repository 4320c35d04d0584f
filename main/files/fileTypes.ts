import { extname } from 'node:path';
import type { FileFilter } from '../../shell/desktopShell';

/** Filter names of the file dialogs, for a page that sends none. */
const DEFAULT_LABELS = {
  photosAndVideos: 'Fotos y vídeos',
  images: 'Imágenes',
  videos: 'Vídeos',
  audio: 'Audio',
  documents: 'Documentos',
  allFiles: 'Todos los archivos',
};

const PICKED_IMAGES = words('jpg jpeg png gif webp bmp');
const PICKED_VIDEOS = words('mp4 mov avi webm m4v mkv');
const PICKED_DOCUMENTS = words('pdf doc docx xls xlsx ppt pptx txt csv zip rar');

/**
 * What the desktop may open: data, never a program or a page with scripts (which rules out svg).
 * The files come from other people, and their names and types are what those people say.
 */
const OPENABLE = new Set([
  ...words('pdf doc docx xls xlsx ppt pptx odt ods odp rtf txt csv tsv md pages numbers key epub'),
  ...words('json xml log jpg jpeg png gif webp bmp tif tiff heic heif'),
  ...words('mp3 wav m4a aac ogg oga flac opus mp4 m4v mov webm avi mkv mpeg mpg'),
  ...words('zip rar 7z tar gz tgz bz2'),
]);

const AUDIO_TYPES = new Map([
  ['wav', 'audio/wav'],
  ['ogg', 'audio/ogg'],
  ['m4a', 'audio/mp4'],
  ['webm', 'audio/webm'],
]);

const MEDIA_TYPES = new Map([
  ...AUDIO_TYPES,
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['mp3', 'audio/mpeg'],
  ['mp4', 'video/mp4'],
  ['mov', 'video/quicktime'],
]);

export function imageFilters(labels: unknown): FileFilter[] {
  return [
    filter(labels, 'photosAndVideos', [...PICKED_IMAGES, ...PICKED_VIDEOS]),
    filter(labels, 'images', PICKED_IMAGES),
    filter(labels, 'videos', PICKED_VIDEOS),
  ];
}

export function documentFilters(labels: unknown): FileFilter[] {
  return [filter(labels, 'documents', PICKED_DOCUMENTS), anyFile(labels)];
}

/** Files of the same kind as the one that is saved, then any file. */
export function savingFilters(fileName: string, labels: unknown): FileFilter[] {
  const kinds = [
    { label: 'images', extensions: words('jpg jpeg png gif webp') },
    { label: 'videos', extensions: words('mp4 mov avi webm') },
    { label: 'audio', extensions: words('mp3 wav m4a ogg') },
    { label: 'documents', extensions: words('pdf doc docx xls xlsx'), also: ['txt'] },
  ] as const;
  const extension = extensionOf(fileName);
  const kind = kinds.find(({ extensions }) => extensions.includes(extension));
  if (!kind) return [anyFile(labels)];
  const also = 'also' in kind ? kind.also : [];
  return [filter(labels, kind.label, [...kind.extensions, ...also]), anyFile(labels)];
}

export function canOpenWithSystem(path: string): boolean {
  return OPENABLE.has(extensionOf(path));
}

export function audioTypeOf(path: string): string {
  return AUDIO_TYPES.get(extensionOf(path)) ?? 'audio/mpeg';
}

export function mediaTypeOf(path: string): string {
  return MEDIA_TYPES.get(extensionOf(path)) ?? 'application/octet-stream';
}

/** The name alone, whichever system's separators the text has. */
export function lastPathPart(path: string): string {
  return path.split(/[/\\]/).at(-1) ?? '';
}

/** In lower case, without its dot; empty for a name like ".pdf". */
function extensionOf(path: string): string {
  return extname(lastPathPart(path)).slice(1).toLowerCase();
}

function filter(
  labels: unknown,
  key: keyof typeof DEFAULT_LABELS,
  extensions: string[],
): FileFilter {
  const label = (labels as Record<string, unknown> | null | undefined)?.[key];
  const isUsable = typeof label === 'string' && label.trim() !== '';
  return { name: isUsable ? label : DEFAULT_LABELS[key], extensions };
}

function anyFile(labels: unknown): FileFilter {
  return filter(labels, 'allFiles', ['*']);
}

function words(text: string): string[] {
  return text.split(' ');
}
