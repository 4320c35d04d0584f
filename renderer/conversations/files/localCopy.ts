import i18next from 'i18next';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { currentAccountId } from '../../core/session';
import { contentOf, type LocalFileResult, type PickedFile } from './pickedFile';

/** Keeps what was sent, so that it opens without a download. Never rejects. */
export async function saveLocalCopy(file: PickedFile, fileId: string): Promise<LocalFileResult> {
  if (!hasDesktop()) {
    logger.messaging.warn('⚠️ [FileService] saveMediaFile no disponible');
    return { success: false, error: 'API no disponible' };
  }
  const cuenta = currentAccountId();
  try {
    const content = await contentOf(file);
    if (!content) return { success: false, error: i18next.t('files.errors.noContent') };
    const saved = await desktopApi.saveMediaFile({
      buffer: new Uint8Array(await content.arrayBuffer()),
      fileId,
      fileName: file.name,
      mimeType: file.type.toLowerCase(),
      cuenta,
    });
    if (!saved.success || !saved.filePath) {
      const reason = saved.success ? '' : saved.error;
      return { success: false, error: reason || 'Error guardando copia local' };
    }
    logger.messaging.log('✅ [FileService] Copia local guardada:', saved.filePath);
    return { success: true, localPath: saved.filePath };
  } catch (error) {
    return { success: false, error: (error as Error).message || 'Error desconocido' };
  }
}
