import i18next from 'i18next';
import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';

/** "fallo" has told the person already. */
export type SaveResult = 'guardado' | 'no-esta' | 'cancelado' | 'fallo' | 'sin-dialogo';

/** Saves a copy of a file where the person wants it. Never rejects. */
export async function saveWithDialog(
  path: string,
  defaultFileName: string,
  tag: string,
  failureText: string,
): Promise<SaveResult> {
  if (!desktopApi.saveFileDialog) {
    logger.messaging.warn(`[${tag}] saveFileDialog no disponible`);
    return 'sin-dialogo';
  }
  const fail = (error: unknown): SaveResult => {
    logger.messaging.error(`[${tag}] Error guardando:`, error);
    showErrorNotice(failureText);
    return 'fallo';
  };
  try {
    const answer = await desktopApi.saveFileDialog({
      sourcePath: path.replace(/^file:\/\//, ''),
      defaultFileName,
      etiquetas: saveDialogFilterTexts(),
    });
    if (answer.success) {
      logger.messaging.log(`[${tag}] Guardado en:`, answer.savedPath);
      return 'guardado';
    }
    if (answer.notFound) {
      logger.messaging.error(`[${tag}] El fichero ya no está donde decía`);
      return 'no-esta';
    }
    return answer.canceled ? 'cancelado' : fail(answer.error);
  } catch (error) {
    return fail(error);
  }
}

/** What the dialog calls the kinds of files. */
export function saveDialogFilterTexts() {
  return {
    photosAndVideos: i18next.t('files.pickerFilters.photosAndVideos'),
    images: i18next.t('files.pickerFilters.images'),
    videos: i18next.t('files.pickerFilters.videos'),
    audio: i18next.t('files.pickerFilters.audio'),
    documents: i18next.t('files.pickerFilters.documents'),
    allFiles: i18next.t('files.pickerFilters.allFiles'),
  };
}
