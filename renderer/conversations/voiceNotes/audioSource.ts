import i18next from 'i18next';
import { useEffect, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { probeBlobUrl } from '../../chat';
import { API_FILES_DOWNLOAD } from '../../core/constants';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { authHeader, resolveFileUrl, resolveMediaUrl, timedFetch } from '../../core/net';
import { logFailure } from '../messages';

/** Two letters at least: a drive of Windows has one. */
const ADDRESS = /^[a-z]{2,}:/i;

type VoiceFile = Pick<MessageRow, 'file_local_path' | 'file_url' | 'file_id' | 'group_id'>;

export interface AudioSource {
  /** A playable address; empty until there is one. */
  url: string;
  /** It is being downloaded. */
  isLoading: boolean;
  error: string | null;
}

const NOTHING: AudioSource = { url: '', isLoading: false, error: null };

/** Where a note can be played from: this computer, else the service. */
export function useVoiceAudioSource(message: VoiceFile): AudioSource {
  const { file_url, file_id, group_id } = message;
  const [source, setSource] = useState(NOTHING);
  const [file_local_path, setLocalPath] = useState(message.file_local_path);
  // A copy that reaches the disk later must not cut off what already plays.
  const isOutdated = !source.url && file_local_path !== message.file_local_path;
  if (isOutdated) setLocalPath(message.file_local_path);
  useEffect(() => {
    const file = { file_local_path, file_url, file_id, group_id };
    return showAudio((onDownload) => findVoiceAudio(file, onDownload), setSource);
  }, [file_local_path, file_url, file_id, group_id]);
  return source;
}

/** A playable address of the spoken translation; empty where it can't be read. */
export function useTranslatedAudio(path: string | null | undefined): string {
  const [source, setSource] = useState(NOTHING);
  useEffect(() => showAudio(() => openLocalAudio(path), setSource), [path]);
  return source.url;
}

/** Answers how to end it, which also releases the address that was made for the audio. */
function showAudio(
  find: (onDownload: () => void) => Promise<Blob | string | null>,
  show: (source: AudioSource) => void,
): () => void {
  let isOver = false;
  let ownAddress = '';
  const tell = (changes: Partial<AudioSource>) => {
    if (!isOver) show({ ...NOTHING, ...changes });
  };
  find(() => tell({ isLoading: true })).then(
    (audio) => {
      if (isOver || !audio) return;
      if (audio instanceof Blob) ownAddress = URL.createObjectURL(audio);
      tell({ url: ownAddress || String(audio) });
    },
    (error: Error) => tell({ error: error.message || 'Error descargando audio' }),
  );
  return () => {
    tell({});
    isOver = true;
    URL.revokeObjectURL(ownAddress);
  };
}

async function findVoiceAudio(file: VoiceFile, onDownload: () => void): Promise<Blob | string> {
  const local = await openLocalAudio(file.file_local_path);
  if (local) return local;
  const address = downloadAddress(file);
  if (!address) throw new Error(i18next.t('chat.errors.noAudioUrl'));
  onDownload();
  return logFailure('[VoiceMessageBubble] Error descargando audio:', async () => {
    const answer = await timedFetch(address, { headers: await authHeader() });
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
    return answer.blob();
  });
}

/** Null for what is no longer, or not yet, on this computer. */
async function openLocalAudio(path: string | null | undefined): Promise<Blob | string | null> {
  if (!path) return null;
  if (path.startsWith('blob:')) return (await probeBlobUrl(path)) ? path : null;
  if (ADDRESS.test(path)) return path;
  if (!hasDesktop()) return null;
  try {
    const file = await desktopApi.readMediaFile(path);
    if (file.success) return new Blob([new Uint8Array(file.buffer)], { type: file.mimeType });
    logger.messaging.log('[VoiceMessageBubble] No hay archivo local:', file.error);
  } catch (error) {
    logger.messaging.error('[VoiceMessageBubble] Error leyendo archivo local:', error);
  }
  return null;
}

/** The session's token goes along, so other hosts are out of the question. */
function downloadAddress({ file_url, file_id, group_id }: VoiceFile): string | undefined {
  const address = resolveMediaUrl(file_url);
  if (address || !file_id) return address;
  const group = group_id ? `?group_id=${encodeURIComponent(group_id)}` : '';
  return resolveFileUrl(`${API_FILES_DOWNLOAD}/${encodeURIComponent(file_id)}${group}`);
}
