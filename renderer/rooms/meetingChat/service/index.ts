import { logger } from '../../../core/log';
import { MeetingChatApiAdapter } from './apiAdapter';
import { type MeetingChatHandle, type MeetingChatListeners, openChat } from './openChat';
import type { HistoryPage, HistoryResult } from './records';

/** The chats of meetings, for the whole window. They are read from the service and kept nowhere. */
class MeetingChats {
  private readonly adapter = new MeetingChatApiAdapter();

  constructor() {
    logger.messaging.log(`[ChatReunión] Adaptador activo: ${this.adapter.kind}`);
  }

  /** For who wants a whole chat. */
  readHistoryPage(meetingId: string, page: HistoryPage): Promise<HistoryResult> {
    return this.adapter.history(meetingId, page);
  }

  open(meetingId: string, listeners: MeetingChatListeners): MeetingChatHandle {
    return openChat(this.adapter, meetingId, listeners);
  }
}

export const MeetingChatService = new MeetingChats();

export { cachedMeetingFileInfo, clearMeetingFileInfoCache, getMeetingFileInfo } from './fileInfo';
export type { MeetingChatHandle } from './openChat';
export { parseTimeValue } from './readMessages';
export type * from './records';
export { areFilesUnderWay, whenFilesAreSent } from './uploads';
