import type { MessageRow } from '../../../bridge';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { fileService } from './fileService';
import { probeBlobUrl } from './probeBlobUrl';

export type LocalFile =
  /** Its bytes, or its address within this page. */
  | { ok: true; file: Blob | string }
  | { ok: false; reason: 'released' | 'not-on-disk' | 'not-found' }
  | { ok: false; reason: 'unreadable'; cause: unknown };

/** Without reading it. Never rejects. */
export async function isFileHere(path: string): Promise<boolean> {
  if (path.startsWith('blob:')) return probeBlobUrl(path);
  if (!isOnDisk(path)) return false;
  const answer = await desktopApi.mediaFileExists(path).catch(() => undefined);
  return answer?.exists ?? false;
}

/** Opens a file that this computer has. Never rejects. */
export async function openLocalFile(path: string): Promise<LocalFile> {
  if (path.startsWith('blob:')) {
    return (await probeBlobUrl(path))
      ? { ok: true, file: path }
      : { ok: false, reason: 'released' };
  }
  if (!isOnDisk(path)) return { ok: false, reason: 'not-on-disk' };
  try {
    const answer = await desktopApi.readMediaFile(path);
    if (answer.success) {
      const file = new Blob([new Uint8Array(answer.buffer)], { type: answer.mimeType });
      return { ok: true, file };
    }
    if (answer.notFound) return { ok: false, reason: 'not-found' };
    return { ok: false, reason: 'unreadable', cause: answer.error };
  } catch (cause) {
    return { ok: false, reason: 'unreadable', cause };
  }
}

/** A video that is still being prepared has a path that only names it. */
function isOnDisk(path: string): boolean {
  return hasDesktop() && (path.startsWith('/') || /media_files|translated_audio/.test(path));
}

/** Where a file can be copied from: this computer, after a download if need be. */
export async function pathForSaving(
  localPath: string | null | undefined,
  message: Pick<MessageRow, 'id' | 'file_id' | 'group_id'>,
  fileName: string,
  /** Of a file shared in a meeting. */
  meetingFileAddress?: string,
): Promise<string | undefined> {
  const isCopy = localPath && !localPath.startsWith('blob:');
  if (isCopy && (await isFileHere(localPath))) return localPath;
  if (!message.file_id) return undefined;
  const answer = await fileService.downloadFile(
    message.id,
    message.file_id,
    fileName,
    undefined,
    meetingFileAddress ? undefined : message.group_id,
    meetingFileAddress,
  );
  return answer.success ? answer.localPath : undefined;
}
