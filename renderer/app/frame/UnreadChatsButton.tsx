import { MessagesSquare } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useMessagesStore } from '../../conversations';
import { countUnread } from '../countUnread';
import { formatUnreadCount } from './ConversationListItem';

/** Stands for the conversations while the sidebar is folded, and unfolds it. */
export function UnreadChatsButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation();
  const count = useMessagesStore((state) => countUnread(state.conversations));
  return (
    <button
      type="button"
      className="sidebar-entry unread-chats"
      aria-label={t('tabs.messages')}
      title={count > 0 ? t('sidebar.unreadChats', { count }) : t('tabs.messages')}
      onClick={onClick}
    >
      <MessagesSquare size={18} />
      {count > 0 && <span className="unread-count">{formatUnreadCount(count)}</span>}
    </button>
  );
}
