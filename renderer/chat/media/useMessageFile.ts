import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FileStatus, MessageRow } from '../../../bridge';
import { fileService, pathForSaving, useMessagesStore } from '../../conversations';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { watchAccount } from '../../store';
import { getFileOpener, saveWithDialog } from '../helpers';
import { wasLost } from '../items';

/** The views' names in the log, and what they say there. */
const TAGS = { image: 'ImageMessage', video: 'VideoMessage', document: 'DocumentMessage' };
const DOWNLOAD_FAILED = {
  image: 'Error downloading image:',
  video: 'Error downloading video:',
  document: '[DocumentMessage] Error downloading document:',
};
const SAVING_FAILED = {
  image: '[ImageMessage] Error guardando imagen:',
  video: '[VideoMessage] Error guardando vídeo:',
  document: '[DocumentMessage] Error saving document:',
};

/** When there is no file where it should be. A document is offered for download again. */
const WHEN_GONE = {
  image: { isUnavailable: true },
  video: { isUnavailable: true },
  document: { localPath: null },
};

/** What a view knows of its message's file. */
interface KnownFile {
  status: FileStatus | null | undefined;
  localPath: string | null | undefined;
  /** There is nothing to be had any more, neither here nor from the service. */
  isUnavailable: boolean;
}

export type MessageFile = ReturnType<typeof useMessageFile>;

export interface MessageFileOptions {
  kind: keyof typeof TAGS;
  fileName: string;
  /** Of a file shared in a meeting. */
  downloadUrl?: string;
}

/**
 * The file of a message: as the message tells it, until the view finds out more, and again whenever
 * the message changes.
 */
export function useMessageFile(message: MessageRow, options: MessageFileOptions) {
  const { kind, fileName, downloadUrl } = options;
  const tag = TAGS[kind];
  const { file_status, file_local_path } = message;
  const { t } = useTranslation();
  const [told, setTold] = useState({ file_status, file_local_path });
  const [known, setKnown] = useState(() => asTold(message));
  /** In percent, while this view downloads the file. */
  const [progress, setProgress] = useState<number | null>(null);
  const [isSaving, setIsSaving] = useState(false);

  if (told.file_status !== file_status || told.file_local_path !== file_local_path) {
    setTold({ file_status, file_local_path });
    setKnown(asTold(message));
  }
  const change = useCallback(
    (news: Partial<KnownFile>) => setKnown((before) => ({ ...before, ...news })),
    [],
  );

  /** This view may be gone by then, and another one may show the message. */
  const tellStore = (news: Partial<MessageRow>) => {
    if (!downloadUrl) void useMessagesStore.getState().updateMessage(message.id, news);
  };
  const keepPath = (path: string) => {
    change({ status: 'downloaded', localPath: path });
    tellStore({ file_status: 'downloaded', file_local_path: path });
  };

  const download = async () => {
    const { id, file_id, group_id } = message;
    if (!file_id || progress !== null) return;
    const isSameAccount = watchAccount();
    setProgress(0);
    // Also of one that failed before: who presses must see that it has begun.
    change({ status: 'downloading' });
    const answer = await fileService
      .downloadFile(
        id,
        file_id,
        fileName,
        ({ percentage }) => setProgress(percentage),
        downloadUrl ? undefined : group_id,
        downloadUrl,
      )
      .catch((error: unknown) => ({ success: false as const, error }));
    setProgress(null);
    if (!isSameAccount()) return;
    if (answer.success) {
      keepPath(answer.localPath);
    } else {
      logger.messaging.error(DOWNLOAD_FAILED[kind], answer.error);
      change({ status: 'failed' });
      tellStore({ file_status: 'failed' });
    }
  };

  const save = async () => {
    const isSameAccount = watchAccount();
    setIsSaving(true);
    try {
      const path = await pathForSaving(known.localPath, message, fileName, downloadUrl);
      if (!isSameAccount()) return;
      if (!path) {
        logger.messaging.error(`[${tag}] Nothing on disk to save, and fetching it failed`);
        showErrorNotice(t('documentMessage.errorDownloading'));
        return;
      }
      if (path !== known.localPath) keepPath(path);
      const result = await saveWithDialog(path, fileName, tag, t('chat.saveFailed'));
      if (result === 'sin-dialogo') await getFileOpener()?.open(path, fileName);
      if (result === 'no-esta') change(WHEN_GONE[kind]);
    } catch (error) {
      logger.messaging.error(SAVING_FAILED[kind], error);
    } finally {
      setIsSaving(false);
    }
  };

  const isUnavailable = known.isUnavailable || wasLost(message);
  return { ...known, isUnavailable, progress, isSaving, change, download, save };
}

function asTold({ file_status, file_local_path }: MessageRow): KnownFile {
  return { status: file_status, localPath: file_local_path, isUnavailable: false };
}
