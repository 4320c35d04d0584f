import {
  type ChatAdapter,
  type ChatItem,
  type ConversationItem,
  ImageGroupGrid,
} from '../../../chat';
import { meetingMessageToRecord } from '../messages';
import type { MeetingChatMessage } from '../service';

interface MeetingImageGroupProps {
  /** All of the same person. */
  items: ChatItem[];
  adapter: Pick<ChatAdapter, 'canDelete' | 'remove'>;
  onForward?(item: ChatItem): void;
  onInfo?(item: ChatItem): void;
}

/** Pictures that somebody in a meeting sent one after the other. */
export function MeetingImageGroup({ items, adapter, ...actions }: MeetingImageGroupProps) {
  const remove = ({ id }: ChatItem) => void adapter.remove(id);
  return (
    <ImageGroupGrid
      items={items.map(toConversationItem)}
      onDelete={items.every(adapter.canDelete) ? remove : undefined}
      {...actions}
    />
  );
}

function toConversationItem(item: ChatItem): ConversationItem {
  return { ...item, raw: meetingMessageToRecord(item.raw as MeetingChatMessage, item.isMine) };
}
