import type { MessageRow } from '../../../../bridge';
import { logger } from '../../../core/log';
import { asTexts } from '../../../core/net';
import { currentAccountId } from '../../../core/session';
import { isStranger } from '../../../people';
import { MessagesDatabase } from '../../../store';
import { fileService } from '../../files';
import type { IncomingChatMessage } from '../../messages';
import { changeMessage } from '../messageList';
import type { HandlerNeeds } from './needs';

/**
 * Has pictures, videos and voices ready before the person asks for them. What strangers send waits for a press
 * until the person has written there: they could fill the disk.
 */
export async function downloadAttachment(
  { set }: HandlerNeeds,
  message: IncomingChatMessage,
  conversationId: string,
): Promise<void> {
  const { id, file_id: fileId, type, metadata, group_id: groupId } = message;
  const isWanted = type !== 'text' && fileService.shouldAutoDownload(type);
  if (!fileId || !isWanted || message.sender_id === currentAccountId()) return;
  const change = (changes: Partial<MessageRow>) =>
    set(({ messages }) => ({ messages: changeMessage(messages, id, changes) }));
  try {
    if (isStranger(message.sender_id) && !(await hasWrittenIn(conversationId))) return;
    const name = fileNameOf(fileId, metadata);
    const file = await fileService.downloadFile(id, fileId, name, undefined, groupId ?? undefined);
    if (file.success) {
      change({ file_local_path: file.localPath, file_status: 'downloaded' });
      return;
    }
    logger.messaging.warn('⚠️ [MessagesStore] Error auto-descargando:', file.error);
  } catch (error) {
    logger.messaging.error('❌ [MessagesStore] Error en auto-descarga:', error);
  }
  change({ file_status: 'failed' });
}

function hasWrittenIn(conversationId: string): Promise<boolean> {
  return MessagesDatabase.getInstance().hasWrittenIn(conversationId);
}

function fileNameOf(fileId: string, metadata: Record<string, unknown> | null): string {
  if (!metadata) return 'file';
  const [name = `file_${fileId}`] = asTexts([metadata.filename, metadata.original_filename]);
  return name;
}
