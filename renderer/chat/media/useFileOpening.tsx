import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { getFileOpener } from '../helpers';
import type { MessageFile } from './useMessageFile';

/** Opens a file with the system's own program. `problem` says why that didn't work. */
export function useFileOpening({ localPath, change }: MessageFile, name: string) {
  const { t } = useTranslation();
  const [problem, setProblem] = useState<{ path: string; isRefused: boolean }>();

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
