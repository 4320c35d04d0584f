import { type ChatAdapter, type ChatItem, RepliedMessagePreview } from '../../../chat';
import { MeetingChatItemBody } from '../messages';

/** Always the same function, so that a message is only drawn anew when it has changed. */
export const renderMeetingBody = (item: ChatItem) => <MeetingChatItemBody item={item} />;

export function renderMeetingReply({ getById }: Pick<ChatAdapter, 'getById'>) {
  return ({ repliedToId, isMine }: ChatItem, onJump?: () => void) => {
    if (!repliedToId) return null;
    const quoted = getById(repliedToId) ?? null;
    return (
      <RepliedMessagePreview
        repliedToId={repliedToId}
        loaded={quoted}
        contactName=""
        onJump={quoted ? onJump : undefined}
        isMine={isMine}
      />
    );
  };
}
