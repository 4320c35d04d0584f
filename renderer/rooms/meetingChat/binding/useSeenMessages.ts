import { useEffect, useState, useSyncExternalStore } from 'react';
import {
  isMeetingConversationsKey,
  markMeetingConversationRead,
  readMeetingConversations,
  useMessagesStore,
} from '../../../conversations';
import { isWindowActive } from '../../../core/helpers';
import { messagingSocketService } from '../../../core/sockets';
import type { MeetingChatMessage } from '../service';

/** Tells the others what the person has read. Answers how many messages they haven't seen yet. */
export function useSeenMessages(
  meetingId: string | undefined,
  myId: string,
  messages: readonly MeetingChatMessage[],
  panelOpen: boolean,
): number {
  const [seen, setSeen] = useState(() => ({ meetingId, upTo: 0, isKnown: false }));
  if (seen.meetingId !== meetingId) setSeen({ meetingId, upTo: 0, isKnown: false });
  else if (!seen.isKnown && messages.length > 0) {
    setSeen({ meetingId, upTo: seenBefore(meetingId, myId, messages), isKnown: true });
  }
  const isLooking = useWindowAttention() && panelOpen;
  const unseen = messages.filter(({ author, sentAt }) => author.id !== myId && sentAt > seen.upTo);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each message may have been counted as unread.
  useEffect(() => {
    if (!meetingId || !isLooking) return;
    const markRead = () => {
      if (!markMeetingConversationRead(myId, meetingId)) return;
      void useMessagesStore.getState().loadConversations([]);
    };
    markRead();
    /** Another window counts by itself, and may do so later. */
    const heedOthers = ({ key }: StorageEvent) => {
      if (isMeetingConversationsKey(key)) markRead();
    };
    window.addEventListener('storage', heedOthers);
    return () => window.removeEventListener('storage', heedOthers);
  }, [meetingId, myId, isLooking, messages]);

  useEffect(() => {
    if (!meetingId || !isLooking) return;
    const news = messages.filter(({ sentAt }) => sentAt > seen.upTo);
    if (news.length === 0) return;
    messagingSocketService.sendMeetingMessagesRead({
      message_ids: news.filter(({ author }) => author.id !== myId).map(({ id }) => id),
      reader_id: myId,
      meeting_id: meetingId,
    });
    const upTo = Math.max(...news.map(({ sentAt }) => sentAt));
    setSeen({ meetingId, upTo, isKnown: true });
  }, [meetingId, myId, isLooking, messages, seen]);
  return unseen.length;
}

/** The time of the newest message that the person had seen, as far as the list of chats knows. */
function seenBefore(
  meetingId: string | undefined,
  myId: string,
  messages: readonly MeetingChatMessage[],
): number {
  const chat = readMeetingConversations(myId).find(({ id }) => id === meetingId);
  if (!chat) return 0;
  const others = messages.filter(({ author }) => author.id !== myId);
  return others.at(-1 - chat.unreadCount)?.sentAt ?? 0;
}

/** Whether the person can see the window. */
function useWindowAttention(): boolean {
  return useSyncExternalStore(watchAttention, isWindowActive);
}

function watchAttention(onChange: () => void): () => void {
  window.addEventListener('focus', onChange);
  window.addEventListener('blur', onChange);
  document.addEventListener('visibilitychange', onChange);
  return () => {
    window.removeEventListener('focus', onChange);
    window.removeEventListener('blur', onChange);
    document.removeEventListener('visibilitychange', onChange);
  };
}
