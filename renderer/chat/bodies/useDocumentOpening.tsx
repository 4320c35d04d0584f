import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { isFileHere, isGoneFromServer } from '../../conversations';
import { logger } from '../../core/log';
import { getFileOpener } from '../helpers';
import type { MessageFile } from '../media';

/** Opens a document, and finds out in time when there is none any more. */
export function useDocumentOpening(
  { file_id, file_url, group_id }: MessageRow,
  { localPath, change }: MessageFile,
  name: string,
) {
  const { t } = useTranslation();
  const [problem, setProblem] = useState<{ path: string; isRefused: boolean }>();

  useEffect(() => {
    let isOver = false;
    const check = async () => {
      if (localPath && (await isFileHere(localPath))) return;
      const isGone = await isGoneFromServer({ file_id, file_url, group_id }, 'DocumentMessage');
      if (isGone && !isOver) change({ isUnavailable: true });
    };
    void check();
    return () => {
      isOver = true;
    };
  }, [localPath, file_id, file_url, group_id, change]);

  const open = async () => {
    const opener = getFileOpener();
    if (!localPath) return;
    if (!opener) {
      logger.messaging.warn('[DocumentMessage] openFileWithSystem no disponible');
      return;
    }
    setProblem(undefined);
    logger.messaging.log('[DocumentMessage] Abriendo archivo:', localPath);
    const answer = await opener
      .open(localPath, name)
      .catch((error: unknown) => ({ success: false as const, error, notFound: false }));
    if (answer.success) {
      logger.messaging.log('[DocumentMessage] Archivo abierto exitosamente');
    } else if (answer.notFound) {
      // The service may still have it.
      logger.messaging.error('[DocumentMessage] Archivo no encontrado');
      change({ localPath: null });
    } else {
      const isRefused = answer.error === 'EXTENSION_NO_PERMITIDA';
      if (isRefused) {
        logger.messaging.warn('[DocumentMessage] Tipo de archivo no permitido para abrir');
      } else logger.messaging.error('[DocumentMessage] Error abriendo archivo:', answer.error);
      setProblem({ path: localPath, isRefused });
    }
  };

  let text: ReactNode;
  if (problem && problem.path === localPath) {
    text = problem.isRefused ? (
      <span className="document-warning">{t('documentMessage.cannotOpenType')}</span>
    ) : (
      <span className="document-error">{t('documentMessage.errorOpening')}</span>
    );
  }
  return { open, problem: text };
}
