import { parseStoredLinkPreview, VoiceMessageBubble } from '../../conversations';
import { breakable } from '../../core/ui';
import { LinkPreviewCard } from '../previews';
import type { ConversationItemBodyProps } from '../types';
import { MediaMessageBody } from './MediaMessageBody';
import './ConversationItemBody.css';

/** What a message of a conversation says, inside its bubble. */
export function ConversationItemBody(props: ConversationItemBodyProps) {
  const { item, onUpdateMessage } = props;
  const { raw, text, isMine } = item;
  if (item.kind === 'audio') {
    return <VoiceMessageBubble message={raw} onUpdateMessage={onUpdateMessage} />;
  }
  const preview = parseStoredLinkPreview(raw.link_preview);
  const groupId = (raw.conversation_type === 'group' && raw.group_id) || undefined;
  return (
    <>
      <MediaMessageBody item={item} />
      {text.trim() && (
        <p className="message-text" dir="auto">
          {breakable(text)}
        </p>
      )}
      {preview && (
        <LinkPreviewCard preview={preview} inMessage isLocal={isMine} groupId={groupId} />
      )}
    </>
  );
}
