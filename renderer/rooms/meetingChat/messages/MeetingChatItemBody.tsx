import { type ChatItem, LinkPreviewCard } from '../../../chat';
import { breakable } from '../../../core/ui';
import type { MeetingChatAttachment, MeetingChatMessage } from '../service';
import { AdjuntoDeChat } from './AdjuntoDeChat';

/** What a message of a meeting says, inside its bubble. */
export function MeetingChatItemBody({ item }: { item: ChatItem }) {
  const message = item.raw as MeetingChatMessage;
  const { linkPreview } = message;
  return (
    <>
      {hasFile(message) && <AdjuntoDeChat message={message} esMia={item.isMine} />}
      {linkPreview && <LinkPreviewCard preview={linkPreview} inMessage isLocal={item.isMine} />}
      {item.text && (
        <p className="message-text" dir="auto">
          {breakable(item.text)}
        </p>
      )}
    </>
  );
}

function hasFile(
  message: MeetingChatMessage,
): message is MeetingChatMessage & { attachment: MeetingChatAttachment } {
  return message.attachment !== undefined;
}
