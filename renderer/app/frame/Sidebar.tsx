import { useEffect, useState } from 'react';
import { useMessagesStore } from '../../conversations';
import { classNames } from '../../core/ui';
import { ContactsStore } from '../../people';
import type { ConversationFilter } from './listedConversations';
import { SidebarConversations } from './SidebarConversations';
import { SidebarHeader } from './SidebarHeader';
import { SidebarNavigation } from './SidebarNavigation';
import { useSidebarCollapsed } from './sidebarCollapsed';
import { UnreadChatsButton } from './UnreadChatsButton';
import './Sidebar.css';

/** The way to every screen, and the conversations. */
export function Sidebar() {
  const [isCollapsed, setIsCollapsed] = useSidebarCollapsed();
  // Kept here, so that they are still there after folding and unfolding.
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<ConversationFilter>('todos');

  useEffect(() => {
    void useMessagesStore.getState().reloadGroupsAndMeetings();
    void ContactsStore.getState().loadContacts();
  }, []);

  return (
    <div className={classNames('sidebar', isCollapsed && 'sidebar-collapsed')}>
      <SidebarHeader isCollapsed={isCollapsed} onToggle={() => setIsCollapsed(!isCollapsed)} />
      <SidebarNavigation isCollapsed={isCollapsed} />
      {isCollapsed ? (
        <UnreadChatsButton onClick={() => setIsCollapsed(false)} />
      ) : (
        <SidebarConversations
          search={search}
          onSearch={setSearch}
          filter={filter}
          onFilter={setFilter}
        />
      )}
    </div>
  );
}
