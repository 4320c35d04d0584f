import { useEffect, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { fetchServerFile, fileReference, openLocalFile } from '../files';

type VoiceFile = Pick<MessageRow, 'file_local_path' | 'file_url' | 'file_id' | 'group_id'>;

export interface AudioSource {
  /** A playable address; empty until there is one. */
  url: string;
  /** It is being downloaded. */
  isLoading: boolean;
  /** Why there is none: the service has it no longer, or it can't be had now. */
  missing: 'gone' | 'unreachable' | null;
}

type Found = { file: Blob | string } | Pick<AudioSource, 'missing'>;

const NOTHING: AudioSource = { url: '', isLoading: false, missing: null };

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
  useEffect(() => showAudio(() => findLocally(path, 'archivo de audio'), setSource), [path]);
  return source.url;
}

/** Answers how to end it, which also releases the address that was made for the audio. */
function showAudio(
  find: (onDownload: () => void) => Promise<Found>,
  show: (source: AudioSource) => void,
): () => void {
  let isOver = false;
  let ownAddress = '';
  const tell = (changes: Partial<AudioSource>) => {
    if (!isOver) show({ ...NOTHING, ...changes });
  };
  void find(() => tell({ isLoading: true })).then((found) => {
    if (isOver) return;
    if (!('file' in found)) return tell(found);
    if (found.file instanceof Blob) ownAddress = URL.createObjectURL(found.file);
    tell({ url: ownAddress || String(found.file) });
  });
  return () => {
    tell({});
    isOver = true;
    URL.revokeObjectURL(ownAddress);
  };
}

async function findVoiceAudio(message: VoiceFile, onDownload: () => void): Promise<Found> {
  const { file_local_path, file_url, file_id, group_id } = message;
  const local = await findLocally(file_local_path, 'archivo local');
  if ('file' in local) return local;
  // One's own is shown a moment before it is saved.
  if (!file_local_path && !file_url && !file_id) return { missing: null };
  onDownload();
  let answer = await fetchServerFile(file_url, group_id);
  if (!answer.ok && answer.reason === 'not-ours' && file_id) {
    answer = await fetchServerFile(fileReference(file_id), group_id);
  }
  if (answer.ok) return answer;
  logger.messaging.error('[VoiceMessageBubble] Error descargando audio:', answer);
  return { missing: answer.reason === 'gone' ? 'gone' : 'unreachable' };
}

async function findLocally(path: string | null | undefined, what: string): Promise<Found> {
  if (!path) return { missing: 'gone' };
  const local = await openLocalFile(path);
  if (local.ok) return local;
  if (local.reason === 'unreadable') {
    logger.messaging.error(`[VoiceMessageBubble] Error leyendo ${what}:`, local.cause);
  }
  return { missing: 'gone' };
}
