import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getFileOpener, saveWithDialog } from '../../../chat';
import { fileService, pathForSaving } from '../../../conversations';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { watchAccount } from '../../../store';
import type { MeetingChatAttachment } from '../service';

/** Opens and saves a file of a meeting's chat, which is fetched with the first press. */
export function useMeetingFile(messageId: string, file: MeetingChatAttachment, name: string) {
  const { fileId, url } = file;
  const { t } = useTranslation();
  const localPath = useRef<string>(undefined);
  const [work, setWork] = useState<'opening' | 'saving'>();

  const run = async (kind: 'opening' | 'saving', steps: () => Promise<void>) => {
    if (work) return;
    setWork(kind);
    await steps();
    setWork(undefined);
  };

  const download = () =>
    fileService.downloadFile(messageId, fileId, name, undefined, undefined, url);

  const openPath = async (path: string) => {
    const opener = getFileOpener();
    if (!opener) {
      logger.messaging.warn('[AdjuntoDeChat] no way to open a file here');
      return showErrorNotice(t('documentMessage.errorOpening'));
    }
    const answer = await opener
      .open(path, name)
      .catch((error: unknown) => ({ success: false as const, error, notFound: false }));
    if (answer.success) return;
    if (answer.notFound) {
      localPath.current = undefined;
      showErrorNotice(t('documentMessage.fileNotFound'));
    } else if (answer.error === 'EXTENSION_NO_PERMITIDA') {
      showErrorNotice(t('documentMessage.cannotOpenType'));
    } else {
      logger.messaging.error('[AdjuntoDeChat] No se pudo abrir el adjunto:', answer.error);
      showErrorNotice(t('documentMessage.errorOpening'));
    }
  };

  return {
    isOpening: work === 'opening',
    isSaving: work === 'saving',
    download,

    open: () =>
      run('opening', async () => {
        if (localPath.current) return openPath(localPath.current);
        const isSameAccount = watchAccount();
        const answer = await download();
        if (!isSameAccount()) return;
        if (answer.success) {
          localPath.current = answer.localPath;
          return openPath(answer.localPath);
        }
        logger.messaging.error('[AdjuntoDeChat] No se pudo bajar el adjunto:', answer.error);
        showErrorNotice(t('documentMessage.errorDownloading'));
      }),

    save: () =>
      run('saving', async () => {
        try {
          const isSameAccount = watchAccount();
          const message = { id: messageId, file_id: fileId };
          const path = await pathForSaving(localPath.current, message, name, url);
          if (!isSameAccount()) return;
          if (!path) return showErrorNotice(t('documentMessage.errorDownloading'));
          localPath.current = path;
          const result = await saveWithDialog(path, name, 'AdjuntoDeChat', t('chat.saveFailed'));
          if (result === 'sin-dialogo') await openPath(path);
          if (result === 'no-esta') localPath.current = undefined;
        } catch (error) {
          logger.messaging.error('[AdjuntoDeChat] Could not save the attachment:', error);
          showErrorNotice(t('chat.saveFailed'));
        }
      }),
  };
}
