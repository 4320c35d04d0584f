import { ArrowLeft, Phone, UsersRound, Video } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { GroupRow } from '../../../bridge';
import type { ChatRouteState } from '../../core/chatRouteState';
import { formatLastSeen } from '../../core/times';
import { classNames, IconButton } from '../../core/ui';
import { AvatarPicker, type Contact } from '../../people';
import './ChatHeader.css';

export interface ChatHeaderProps {
  conversationId: string;
  /** The conversation's name. */
  username: string;
  isGroup: boolean;
  /** The other person; groups have none. */
  contact?: Contact;
  isOnline: boolean;
  currentGroup?: GroupRow;
  /** Marks the button of the call that the person probably came for. */
  sugerirLlamada?: ChatRouteState['sugerirLlamada'];
  onBack(): void;
  onCallPress(): void;
  onVideoCallPress(): void;
  /** Shows the other person's picture. */
  onAvatarPress(): void;
}

/** Above a conversation: who is on the other side, and the calls to them. */
export function ChatHeader(props: ChatHeaderProps) {
  const { username, isGroup, contact, isOnline, currentGroup, sugerirLlamada } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const openGroup = () => navigate(`/group/${props.conversationId}`);
  const picture = isGroup ? currentGroup?.avatar_url : contact?.avatarUrl;
  const name = isGroup ? username : contact?.displayName || contact?.username || username;
  const face = (
    <AvatarPicker size={40} editable={false} isGroup={isGroup} userId={name} avatarUrl={picture} />
  );

  return (
    <header className="chat-header">
      <IconButton label={t('common.back')} onClick={props.onBack}>
        <ArrowLeft size={18} />
      </IconButton>
      {isGroup || contact?.avatarUrl ? (
        <button
          type="button"
          className="chat-header-picture"
          aria-label={name}
          onClick={isGroup ? openGroup : props.onAvatarPress}
        >
          {face}
        </button>
      ) : (
        face
      )}
      <div className="chat-header-words">
        <h1 dir="auto">
          {isGroup ? (
            <button type="button" onClick={openGroup}>
              {name} • <UsersRound size={15} />
            </button>
          ) : (
            name
          )}
        </h1>
        {!isGroup && (
          <p className={classNames(isOnline && 'chat-header-online')}>
            {isOnline ? t('chat.online') : formatLastSeen(contact?.lastSeen, t)}
          </p>
        )}
      </div>
      {!isGroup && (
        <>
          <IconButton
            label={t('chat.call')}
            size="icon"
            className={classNames(sugerirLlamada === 'audio' && 'chat-header-suggested')}
            onClick={props.onCallPress}
          >
            <Phone size={19} />
          </IconButton>
          <IconButton
            label={t('chat.videoCall')}
            size="icon"
            className={classNames(sugerirLlamada === 'video' && 'chat-header-suggested')}
            onClick={props.onVideoCallPress}
          >
            <Video size={20} />
          </IconButton>
        </>
      )}
    </header>
  );
}
