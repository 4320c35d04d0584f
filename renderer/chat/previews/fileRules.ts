import { FILE_SIZE_LIMITS, fileService } from '../../conversations';

/** In bytes. A picture that somebody chooses may be larger than one that is sent: it is reduced. */
export const MAX_IMAGE_SOURCE_BYTES = 64 * 1024 * 1024;

const OFFERED_EXTENSIONS = [
  ...['pdf', 'doc', 'docx', 'odt', 'rtf', 'txt', 'md'],
  ...['xls', 'xlsx', 'ods', 'csv', 'ppt', 'pptx', 'odp'],
  ...['zip', 'rar', '7z', 'gz', 'tgz', 'tar'],
];

/** What the file chooser of a meeting's chat lists. `checkAttachments` decides. */
export const MEETING_ATTACH_ACCEPT = [
  ...['image/*', 'video/*', 'audio/*'],
  ...OFFERED_EXTENSIONS.map((extension) => `.${extension}`),
].join(',');

/** What does something by itself once it is opened. */
const REFUSED_EXTENSIONS = new Set([
  ...['exe', 'msi', 'bat', 'cmd', 'com', 'scr', 'pif', 'cpl', 'reg', 'scf', 'lnk'],
  ...['ps1', 'psm1', 'vbs', 'vbe', 'js', 'jse', 'wsf', 'wsh', 'hta'],
  ...['jar', 'apk', 'aab', 'apks', 'xapk', 'ipa', 'appx', 'msix'],
  ...['app', 'dmg', 'pkg', 'deb', 'rpm', 'sh', 'bash', 'zsh', 'run', 'dll', 'so', 'dylib'],
  ...['html', 'htm', 'xhtml', 'mht', 'mhtml', 'svg'],
]);

const REFUSED_TYPES = new Set([
  ...['text/html', 'application/xhtml+xml', 'image/svg+xml', 'text/xml-svg'],
  ...['application/x-msdownload', 'application/x-msdos-program'],
  'application/vnd.microsoft.portable-executable',
  ...['application/x-sh', 'application/x-shellscript', 'application/x-csh'],
  ...['application/java-archive', 'application/vnd.android.package-archive'],
  'application/x-apple-diskimage',
]);

/** Systems disagree about the types of archives, of older documents, and of what phones and scanners make. */
const KNOWN_EXTENSIONS = new Set([
  ...[...OFFERED_EXTENSIONS, 'bz2', 'xz'],
  ...['heic', 'heif', 'tif', 'tiff'],
]);

export function isAllowedFileKind(name: string, type: string): true | 'kind-not-allowed' {
  const extension = extensionOf(name);
  const mimeType = (type.split(';')[0] ?? '').trim().toLowerCase();
  if (REFUSED_EXTENSIONS.has(extension) || REFUSED_TYPES.has(mimeType)) return 'kind-not-allowed';
  const isKnown = fileService.getFileType(mimeType) !== 'other' || KNOWN_EXTENSIONS.has(extension);
  return isKnown || 'kind-not-allowed';
}

/** In bytes. */
export function attachmentSizeLimit(type: string): number {
  const kind = fileService.getFileType(type);
  return FILE_SIZE_LIMITS[kind === 'other' ? 'document' : kind];
}

export function isAttachmentSizeAllowed(size: number, type: string): boolean {
  return size > 0 && size <= attachmentSizeLimit(type);
}

/** In lower case; empty for a name without one, also when its only dot stands first. */
function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}
