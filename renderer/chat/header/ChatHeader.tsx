import type { TFunction } from 'i18next';
import { ArrowLeft, UsersRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { GroupRow } from '../../../bridge';
import { resolveAvatarUrl } from '../../core/net';
import { formatLastSeen } from '../../core/times';
import { Avatar, classNames, IconButton } from '../../core/ui';
import { type Contact, StrangerHandle, strangerHandle, useKnownContacts } from '../../people';
import { unknownName } from '../../store';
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
  onBack(): void;
  /** Shows the other person's picture. */
  onAvatarPress(): void;
  /** The calls to whoever is on the other side. */
  children?: ReactNode;
}

/** Above a conversation: who is on the other side. */
export function ChatHeader(props: ChatHeaderProps) {
  const { username, isGroup, contact, isOnline, currentGroup } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const openGroup = () => navigate(`/group/${props.conversationId}`);
  const picture = isGroup ? currentGroup?.avatar_url : contact?.avatarUrl;
  const named = contact?.displayName || contact?.username || username;
  const name = isGroup ? username : named || unknownName();
  const contacts = useKnownContacts();
  const handle = contact && strangerHandle({ ...contact, userId: contact.odooId, name }, contacts);
  const presence = !isGroup && (isOnline ? t('chat.online') : lastSeenOf(contact, t));
  const face = (
    // Without the key it might go on showing the picture of the conversation before.
    <Avatar
      key={props.conversationId}
      aria-hidden
      src={resolveAvatarUrl(picture)}
      fallback={name}
    />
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
        <h1 dir={isGroup ? 'auto' : undefined}>
          {isGroup ? (
            <button type="button" onClick={openGroup}>
              {name} • <UsersRound size={15} />
            </button>
          ) : (
            <>
              <span dir="auto">{name}</span>
              <StrangerHandle handle={handle} />
            </>
          )}
        </h1>
        {presence && <p className={classNames(isOnline && 'chat-header-online')}>{presence}</p>}
      </div>
      {props.children}
    </header>
  );
}

/** Of whoever isn't a contact the service doesn't tell it: that is no sign that they never came. */
function lastSeenOf(contact: Contact | undefined, t: TFunction): string {
  const isTold = contact?.lastSeen || contact?.addedAt;
  return isTold ? formatLastSeen(contact.lastSeen, t) : '';
}
