/** The files of a drop, or of a paste that is meant as one. */
export function filesFromDataTransfer(data: DataTransfer | null | undefined): File[] {
  if (!data) return [];
  const files = fileItemsOf(data).flatMap((item) => item.getAsFile() ?? []);
  return files.length > 0 ? files : Array.from(data.files ?? []);
}

/**
 * Copied table cells bring a picture of themselves along: what people want of them is the text. A
 * copied file brings its path as text, but nothing in HTML.
 */
export function filesFromPaste(data: DataTransfer): File[] {
  const isText = ['text/plain', 'text/html'].every((type) => data.types.includes(type));
  return isText ? [] : filesFromDataTransfer(data);
}

/** While something is dragged, the page may know that there are files, but not which. */
export function hasDraggedFiles(data: DataTransfer | null | undefined): boolean {
  if (!data) return false;
  return Array.from(data.types ?? []).includes('Files') || fileItemsOf(data).length > 0;
}

function fileItemsOf(data: DataTransfer): DataTransferItem[] {
  return Array.from(data.items ?? []).filter(({ kind }) => kind === 'file');
}
