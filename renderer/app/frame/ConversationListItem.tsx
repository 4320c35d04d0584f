import type { TFunction } from 'i18next';
import { Calendar, Ellipsis, UsersRound } from 'lucide-react';
import { type MouseEvent, useEffect, useReducer } from 'react';
import { useTranslation } from 'react-i18next';
import { chatItemStatus, SendStatusIcon } from '../../chat';
import { formatMessageTime } from '../../conversations';
import { isolateText } from '../../core/language';
import { resolveAvatarUrl } from '../../core/net';
import { Avatar, classNames, IconButton } from '../../core/ui';
import { StrangerHandle } from '../../people';
import { conversationName, type ListedConversation } from './listedConversations';
import { localizeLastMessage } from './localizeLastMessage';
import './ConversationListItem.css';

const MAX_PREVIEW_LENGTH = 35;

interface ConversationListItemProps {
  conversation: ListedConversation;
  isActive: boolean;
  /** Whether its menu stands open. */
  isMenuOpen?: boolean;
  /** Its buttons can be reached with Tab; of a list that is true for one row only. */
  isTabStop?: boolean;
  onClick: () => void;
  onMenuClick: (event: MouseEvent<HTMLButtonElement>) => void;
}

/** One conversation: who it is with, its last message, and what waits to be read. */
export function ConversationListItem({
  conversation,
  isActive,
  isMenuOpen = false,
  isTabStop = true,
  onClick,
  onMenuClick,
}: ConversationListItemProps) {
  const { t } = useTranslation();
  const { is_group: isGroup, is_meeting: isMeeting, isOnline, avatar_url: avatar } = conversation;
  const name = conversationName(conversation);
  const unread = conversation.unread_count ?? 0;
  const isCancelled = isMeeting && conversation.meeting_status === 'cancelled';
  const tabIndex = isTabStop ? 0 : -1;
  return (
    <div
      data-reveals
      className={classNames(
        'conversation-item',
        isActive && 'conversation-item-active',
        unread > 0 && 'conversation-item-unread',
        isMenuOpen && 'conversation-item-with-menu',
      )}
    >
      <button
        type="button"
        className="conversation-open"
        aria-current={isActive ? 'page' : undefined}
        tabIndex={tabIndex}
        onClick={onClick}
      >
        <Avatar
          aria-hidden
          size="sm"
          src={resolveAvatarUrl(avatar)}
          fallback={name}
          isOnline={isGroup || isMeeting ? undefined : isOnline}
        />
        <span className="conversation-line">
          {isGroup && <UsersRound size={14} />}
          {isMeeting && <Calendar size={14} />}
          <span
            dir="auto"
            className={classNames('conversation-name', isCancelled && 'conversation-cancelled')}
          >
            {name}
          </span>
          <StrangerHandle handle={conversation.handle} />
          <TimeLabel conversation={conversation} />
        </span>
        <span className="conversation-line">
          <DeliveryMark conversation={conversation} />
          <span dir="auto" className="conversation-preview">
            {previewOf(conversation, t) ?? t('conversationListItem.noMessages')}
          </span>
          {unread > 0 && (
            <span className="unread-count">
              <span aria-hidden>{formatUnreadCount(unread)}</span>
              <span className="only-heard">{t('call.chat.unread', { count: unread })}</span>
            </span>
          )}
        </span>
      </button>
      <IconButton
        data-revealed
        className="conversation-options"
        label={t('common.options')}
        aria-haspopup="menu"
        aria-expanded={isMenuOpen}
        tabIndex={tabIndex}
        onClick={onMenuClick}
      >
        <Ellipsis size={16} />
      </IconButton>
    </div>
  );
}

export function formatUnreadCount(count: number): string {
  return count > 99 ? '99+' : String(count);
}

function TimeLabel({ conversation }: { conversation: ListedConversation }) {
  const { t } = useTranslation();
  useEveryMinute();
  const { is_group: isGroup, isOnline, last_message_time: time } = conversation;
  if (isOnline && !isGroup) {
    return <span className="conversation-time conversation-online">{t('chat.online')}</span>;
  }
  return time ? <span className="conversation-time">{formatMessageTime(time)}</span> : null;
}

/** What was "3 minutes ago" is not for long. */
function useEveryMinute(): void {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const timer = setInterval(drawAgain, 60_000);
    return () => clearInterval(timer);
  }, []);
}

/** How far the person's own last message has come. */
function DeliveryMark({ conversation }: { conversation: ListedConversation }) {
  const status = chatItemStatus({
    is_local: conversation.last_message_is_local,
    send_status: conversation.last_message_send_status,
    delivered: conversation.last_message_delivered,
    read: conversation.last_message_read,
  });
  if (status) return <SendStatusIcon status={status} size={14} />;
  // In groups the texts stand in one line, whoever wrote last.
  const isFromMember = conversation.is_group && conversation.last_message?.trim();
  return isFromMember ? <span className="conversation-no-mark" /> : null;
}

function previewOf(conversation: ListedConversation, t: TFunction): string | null {
  const text = conversation.last_message?.trim();
  if (!text) return null;
  const isOwnInGroup = conversation.is_group && conversation.last_message_is_local;
  const message = localizeLastMessage(text);
  const characters = Array.from(
    isOwnInGroup
      ? t('common.labelAndValue', { label: t('conversations.you'), value: isolateText(message) })
      : message,
  );
  if (characters.length <= MAX_PREVIEW_LENGTH) return characters.join('');
  return `${characters.slice(0, MAX_PREVIEW_LENGTH).join('')}...`;
}
