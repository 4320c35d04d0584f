/*
 * Draws a run of pictures as one grid. The saved names of the files live in a cache outside React:
 * the effect asks for those missing there and forces a redraw once the answers are in, and the
 * conversion into grid items then reads the names from that same cache.
 */
import { useEffect, useReducer } from 'react';
import {
  type ChatAdapter,
  type ChatItem,
  type ConversationItem,
  ImageGroupGrid,
} from '../../../chat';
import { whileWanted } from '../../../core/answers';
import { meetingMessageToRecord } from '../messages';
import { cachedMeetingFileInfo, getMeetingFileInfo, type MeetingChatMessage } from '../service';

interface MeetingImageGroupProps {
  /** All of the same person. */
  items: ChatItem[];
  adapter: Pick<ChatAdapter, 'canDelete' | 'remove'>;
  onForward?(item: ChatItem): void;
  onInfo?(item: ChatItem): void;
}

/** Pictures that somebody in a meeting sent one after the other. */
export function MeetingImageGroup({ items, adapter, ...actions }: MeetingImageGroupProps) {
  useFileNames(items);
  const remove = ({ id }: ChatItem) => void adapter.remove(id);
  return (
    <ImageGroupGrid
      items={items.map(toConversationItem)}
      onDelete={items.every(adapter.canDelete) ? remove : undefined}
      {...actions}
    />
  );
}

/** Under which they are saved. The messages themselves don't tell them. */
function useFileNames(items: ChatItem[]): void {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  // Joined into one string so that the effect compares by value: a new array with the same
  // pictures asks for nothing again. A picture without an attachment leaves an empty part, which
  // the filter drops.
  const fileIds = items.map(({ attachment }) => attachment?.id ?? '').join();
  useEffect(() => {
    const missing = fileIds.split(',').filter((id) => id && !cachedMeetingFileInfo(id));
    return whileWanted(Promise.all(missing.map(getMeetingFileInfo)), () => {
      if (missing.length > 0) draw();
    });
  }, [fileIds]);
}

function toConversationItem(item: ChatItem): ConversationItem {
  const message = item.raw as MeetingChatMessage;
  const { attachment } = message;
  // Until the cache knows the file, the name from the message stands in.
  const name = attachment && (cachedMeetingFileInfo(attachment.fileId)?.name || attachment.name);
  const named = name ? { ...message, attachment: { ...attachment, name } } : message;
  return { ...item, raw: meetingMessageToRecord(named, item.isMine) };
}
