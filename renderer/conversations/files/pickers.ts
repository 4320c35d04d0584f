import i18next from 'i18next';
import { logger } from '../../core/log';
import { showAlert } from '../../core/ui';
import { maxFilesPerPick } from './fileKinds';
import type { PickedFile } from './pickedFile';

/** One file of any type; null when the person picks none. */
export async function pickDocument(): Promise<PickedFile | null> {
  const [file] = await chooseFiles({ accept: '', multiple: false });
  return file ? { ...toPickedFile(file), type: file.type || 'application/octet-stream' } : null;
}

/** Pictures and videos, in the order of the chooser. Of too many, none is taken. */
export async function pickImage(): Promise<PickedFile[] | null> {
  const files = await chooseFiles({ accept: 'image/*,video/*', multiple: true });
  if (files.length > maxFilesPerPick) {
    showAlert(i18next.t('files.tooManyPicked', { count: maxFilesPerPick }));
    return null;
  }
  return files.length > 0 ? files.map(toPickedFile) : null;
}

export async function takePhoto(): Promise<null> {
  logger.messaging.log('📷 [FileService] takePhoto no implementado en Desktop');
  return null;
}

function chooseFiles(options: { accept: string; multiple: boolean }): Promise<File[]> {
  const chooser = Object.assign(document.createElement('input'), { type: 'file', ...options });
  return new Promise((resolve) => {
    chooser.onchange = () => resolve([...(chooser.files ?? [])]);
    chooser.oncancel = () => resolve([]);
    chooser.click();
  });
}

function toPickedFile(file: File): PickedFile {
  const { name, size, type } = file;
  return { uri: URL.createObjectURL(file), name, size, type, file };
}
