import { useTranslation } from 'react-i18next';
import { parseStoredLinkPreview, VoiceMessageBubble } from '../../conversations';
import { breakable } from '../../core/ui';
import { LinkPreviewCard } from '../previews';
import type { ConversationItemBodyProps } from '../types';
import { MediaMessageBody } from './MediaMessageBody';
import './ConversationItemBody.css';

/** What a message of a conversation says, inside its bubble. */
export function ConversationItemBody(props: ConversationItemBodyProps) {
  const { item, onUpdateMessage } = props;
  const { t } = useTranslation();
  const { raw, text, isMine } = item;
  if (item.kind === 'audio') {
    return <VoiceMessageBubble message={raw} onUpdateMessage={onUpdateMessage} />;
  }
  const preview = parseStoredLinkPreview(raw.link_preview);
  const groupId = (raw.conversation_type === 'group' && raw.group_id) || undefined;
  // What only other versions know, such as a poll, has neither words nor a file.
  const words = text.trim() || item.kind !== 'text' ? text : t('conversations.lastMessage.file');
  return (
    <>
      <MediaMessageBody item={item} />
      {words.trim() && (
        <p className="message-text" dir="auto">
          {breakable(words)}
        </p>
      )}
      {preview && (
        <LinkPreviewCard preview={preview} inMessage isLocal={isMine} groupId={groupId} />
      )}
    </>
  );
}
