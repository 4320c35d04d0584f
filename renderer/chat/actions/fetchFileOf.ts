import type { MessageRow } from '../../../bridge';
import { pathForSaving, useMessagesStore } from '../../conversations';

/** Where a message's file lies on this computer, after a download if need be. The chat learns of that. */
export async function fetchFileOf(message: MessageRow, name: string): Promise<string | undefined> {
  const { id, file_local_path: knownPath } = message;
  const path = await pathForSaving(knownPath, message, name);
  if (path && path !== knownPath) {
    const news = { file_local_path: path, file_status: 'downloaded' } as const;
    await useMessagesStore.getState().updateMessage(id, news);
  }
  return path;
}
