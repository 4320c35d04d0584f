import { MessageSquarePlus, Search } from 'lucide-react';
import { useId, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { useMessagesStore } from '../../conversations';
import { IconButton, Input, Tabs } from '../../core/ui';
import { ContactsStore, useKnownContacts } from '../../people';
import { ConversationArea } from './ConversationArea';
import {
  type ConversationFilter,
  completeConversations,
  conversationFilter,
  FILTERS,
  type ListedConversation,
  matchesConversationSearch,
} from './listedConversations';

interface SidebarConversationsProps {
  search: string;
  onSearch: (text: string) => void;
  filter: ConversationFilter;
  onFilter: (filter: ConversationFilter) => void;
}

/** The conversations, and the ways to find one of them. */
export function SidebarConversations(props: SidebarConversationsProps) {
  const { search, onSearch, filter, onFilter } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const panelId = useId();
  const conversations = useKeptConversations(search, filter);
  return (
    <>
      <div className="sidebar-search">
        <Input
          icon={<Search size={16} />}
          placeholder={t('conversations.search')}
          aria-label={t('conversations.search')}
          value={search}
          onChange={(event) => onSearch(event.target.value)}
        />
        <IconButton label={t('groups.create.title')} onClick={() => navigate('/new-group')}>
          <MessageSquarePlus size={18} />
        </IconButton>
      </div>
      <Tabs
        className="sidebar-filters"
        label={t('tabs.messages')}
        options={FILTERS.map(({ value, key }) => ({ value, label: t(key) }))}
        value={filter}
        onChange={onFilter}
        panelId={panelId}
      />
      <div id={panelId} role="tabpanel" aria-label={t('tabs.messages')} className="sidebar-panel">
        <ConversationArea
          // Other conversations are read from the top.
          key={`${filter} ${search}`}
          conversations={conversations}
          isSearching={search.trim() !== ''}
        />
      </div>
    </>
  );
}

function useKeptConversations(search: string, filter: ConversationFilter): ListedConversation[] {
  const conversations = useMessagesStore((state) => state.conversations);
  const contacts = useKnownContacts();
  const overlay = ContactsStore((state) => state.presenciaEnLinea);
  const completed = useMemo(
    () => completeConversations(conversations, contacts, overlay),
    [conversations, contacts, overlay],
  );
  const kept = completed.filter((row) => conversationFilter(row, filter));
  return search.trim() ? kept.filter((row) => matchesConversationSearch(row, search)) : kept;
}
