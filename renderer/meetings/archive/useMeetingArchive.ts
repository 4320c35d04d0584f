import { useEffect, useMemo, useState } from 'react';
import { MeetingChatService } from '../../rooms';
import { fetchAllPages, type WholeChat } from './fetchAllPages';
import { sharedFilesOf } from './sharedFilesOf';

const NOTHING: WholeChat = { messages: [], truncated: false };

/** What was written and shared in a meeting. */
export function useMeetingArchive(meetingId: string | undefined, hasChat: boolean) {
  const [chat, setChat] = useState(NOTHING);
  const [loading, setLoading] = useState(hasChat);

  useEffect(() => {
    setChat(NOTHING);
    setLoading(hasChat && Boolean(meetingId));
    if (!meetingId || !hasChat) return;
    let isLatest = true;
    const readPage = MeetingChatService.readHistoryPage.bind(MeetingChatService);
    void fetchAllPages(readPage, meetingId).then((read) => {
      if (!isLatest) return;
      setChat(read);
      setLoading(false);
    });
    return () => {
      isLatest = false;
    };
  }, [meetingId, hasChat]);

  const files = useMemo(() => sharedFilesOf(chat.messages), [chat]);
  return { ...chat, files, loading };
}
