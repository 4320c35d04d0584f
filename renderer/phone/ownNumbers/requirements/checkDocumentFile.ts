export const DOCUMENT_TYPES = ['image/jpeg', 'image/png', 'application/pdf'];
const MAX_DOCUMENT_BYTES = 10 * 1024 * 1024;

export type DocumentProblem = 'heic' | 'format' | 'empty' | 'size';

/** What keeps a file from being a document, before anything of it is sent. */
export function checkDocumentFile(file: {
  name: string;
  type: string;
  size?: number;
}): DocumentProblem | null {
  const type = file.type.toLowerCase();
  if (['image/heic', 'image/heif'].includes(type) || /\.hei[cf]$/i.test(file.name)) return 'heic';
  if (!DOCUMENT_TYPES.includes(type)) return 'format';
  if (typeof file.size !== 'number' || Number.isNaN(file.size)) return null;
  if (file.size <= 0) return 'empty';
  return file.size > MAX_DOCUMENT_BYTES ? 'size' : null;
}
