import i18next from 'i18next';
import type { ChatItem } from '../../../chat';
import type { MeetingChatMessage } from '../service';

/** The items of a meeting's chat. A message of which nothing changed keeps the very same item. */
export function createMeetingItems(myId: string) {
  const made = new WeakMap<MeetingChatMessage, ChatItem>();
  let known = new Map<string, ChatItem>();

  const itemOf = (message: MeetingChatMessage): ChatItem => {
    const item = made.get(message) ?? toMeetingChatItem(message, myId);
    made.set(message, item);
    return item;
  };
  return {
    /** Those that the person had translated take the place of the plain ones. */
    update(messages: readonly MeetingChatMessage[], translated: ReadonlyMap<string, ChatItem>) {
      const items = messages.map((message) => {
        const translation = translated.get(message.id);
        // A corrected message is another one, which nobody has translated.
        return translation?.raw === message ? translation : itemOf(message);
      });
      known = new Map(items.map((item) => [item.id, item]));
      return items;
    },
    getById: (id: string) => known.get(id),
  };
}

function toMeetingChatItem(message: MeetingChatMessage, myId: string): ChatItem {
  const { id, author, text, sentAt, attachment, repliedToId } = message;
  const isGuest = author.kind === 'guest';
  return {
    id,
    text,
    isMine: myId !== '' && myId === author.id,
    author: {
      id: author.id,
      name: author.name || (isGuest ? i18next.t('call.chat.guest') : ''),
      isGuest,
    },
    sentAt,
    edited: message.edited ?? false,
    kind: attachment ? fileKind(attachment.mimeType) : 'text',
    attachment: attachment && {
      id: attachment.fileId,
      name: attachment.name,
      size: attachment.size,
      mimeType: attachment.mimeType,
      url: attachment.url,
      thumbnailUrl: attachment.thumbnailUrl,
    },
    repliedToId,
    translation: null,
    raw: message,
  };
}

function fileKind(mimeType: string): ChatItem['kind'] {
  const kinds = ['image', 'video', 'audio'] as const;
  return kinds.find((kind) => mimeType.startsWith(`${kind}/`)) ?? 'document';
}
