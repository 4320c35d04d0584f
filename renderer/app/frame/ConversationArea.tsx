import { DatabaseZap, MessagesSquare } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { useMessagesStore } from '../../conversations';
import type { ChatRouteState } from '../../core/chatRouteState';
import { EmptyState, FailedState, Spinner } from '../../core/ui';
import { explainShut, LocalDataStore, retryLocalData } from '../startup';
import { ConversationList } from './ConversationList';
import { ConversationMenu, type OpenMenu } from './ConversationMenu';
import { conversationPath, type ListedConversation } from './listedConversations';
import { reloadConversationList } from './reloadConversationList';

interface ConversationAreaProps {
  conversations: ListedConversation[];
  isSearching: boolean;
}

/** The list, or why there is none. */
export function ConversationArea({ conversations, isSearching }: ConversationAreaProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const isLoading = useMessagesStore((state) => state.isLoading);
  const hasFailed = useMessagesStore((state) => Boolean(state.error) || state.laPrimeraCargaFallo);
  const localData = LocalDataStore();
  const [isRetrying, setIsRetrying] = useState(false);
  const [menu, setMenu] = useState<OpenMenu | null>(null);

  const retry = async () => {
    setIsRetrying(true);
    await reloadConversationList();
    setIsRetrying(false);
  };

  const open = (conversation: ListedConversation) => {
    const path = conversationPath(conversation);
    navigate(path, { state: path.startsWith('/chat/') ? chatStateOf(conversation) : undefined });
  };

  if (conversations.length > 0) {
    return (
      <>
        <ConversationList
          label={t('tabs.messages')}
          conversations={conversations}
          activePath={pathname}
          menuId={menu?.conversation.id}
          onOpen={open}
          onMenu={(conversation, anchor) => setMenu({ conversation, anchor })}
        />
        <ConversationMenu menu={menu} onClose={() => setMenu(null)} />
      </>
    );
  }
  if (localData.phase !== 'open') {
    return (
      <FailedState
        icon={<DatabaseZap size={28} />}
        onRetry={retryLocalData}
        isRetrying={localData.phase === 'opening'}
      >
        {t(explainShut(localData.reason))}
      </FailedState>
    );
  }
  if (isLoading && !isRetrying) return <Spinner className="sidebar-spinner" size={24} />;
  if (hasFailed && !isSearching) {
    return (
      <FailedState icon={<MessagesSquare size={28} />} onRetry={retry} isRetrying={isRetrying}>
        {t('conversations.loadFailed')}
      </FailedState>
    );
  }
  return (
    <EmptyState icon={<MessagesSquare size={28} />}>
      {t(isSearching ? 'conversations.noSearchResults' : 'conversations.noConversations')}
    </EmptyState>
  );
}

function chatStateOf(conversation: ListedConversation): ChatRouteState {
  const { id, username, user_id: userId, is_group: isGroup = false } = conversation;
  return { conversationId: id, username, userId, isGroup };
}
