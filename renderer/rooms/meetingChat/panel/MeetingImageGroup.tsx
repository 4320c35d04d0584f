import { type ChatItem, type ConversationItem, ImageGroupGrid } from '../../../chat';
import { meetingMessageToRecord } from '../messages';
import type { MeetingChatMessage } from '../service';

interface MeetingImageGroupProps {
  items: ChatItem[];
  onForward?(item: ChatItem): void;
  onInfo?(item: ChatItem): void;
}

/** Pictures that somebody in a meeting sent one after the other. */
export function MeetingImageGroup({ items, ...actions }: MeetingImageGroupProps) {
  return <ImageGroupGrid items={items.map(toConversationItem)} {...actions} />;
}

function toConversationItem(item: ChatItem): ConversationItem {
  return { ...item, raw: meetingMessageToRecord(item.raw as MeetingChatMessage, item.isMine) };
}
