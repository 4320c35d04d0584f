import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { MeetingChatService } from '../../rooms';
import { watchAccount } from '../../store';
import { fetchAllPages } from './fetchAllPages';
import { sharedFilesOf } from './sharedFilesOf';

/** What this computer has fetched of a meeting's chat, which is kept nowhere else here. */
export async function deleteSharedFiles(meetingId: string): Promise<void> {
  if (!hasDesktop()) return;
  const isSameAccount = watchAccount();
  const readPage = MeetingChatService.readHistoryPage.bind(MeetingChatService);
  const { messages } = await fetchAllPages(readPage, meetingId);
  const ids = sharedFilesOf(messages).map(({ fileId }) => fileId);
  if (ids.length === 0 || !isSameAccount()) return;
  const answer = await desktopApi.db.deleteSharedFiles(ids);
  if (!answer.success) logger.messaging.warn('[ChatReunión] Quedan ficheros suyos:', answer.error);
}
