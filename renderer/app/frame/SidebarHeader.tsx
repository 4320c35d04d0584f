import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { AuthStore } from '../../core/session';
import { Avatar, IconButton } from '../../core/ui';
import { visibleUsername } from '../../people';

/** Who is signed in, and the way to fold the sidebar. */
export function SidebarHeader(props: { isCollapsed: boolean; onToggle: () => void }) {
  const { isCollapsed, onToggle } = props;
  const { t } = useTranslation();
  const user = AuthStore((state) => state.user);
  const name = user?.displayName || user?.username;
  const handle = visibleUsername(user?.username, user?.id);
  return (
    <header className="sidebar-header">
      <Avatar size={isCollapsed ? 'sm' : 'lg'} src={user?.avatarUrl} fallback={name} />
      {!isCollapsed && (
        <div className="sidebar-person">
          <p dir="auto" className="sidebar-name">
            {name}
          </p>
          {handle && <p className="sidebar-handle">@{handle}</p>}
        </div>
      )}
      <IconButton
        label={t(isCollapsed ? 'sidebar.expand' : 'sidebar.collapse')}
        aria-expanded={!isCollapsed}
        onClick={onToggle}
      >
        {isCollapsed ? <PanelLeftOpen size={18} /> : <PanelLeftClose size={18} />}
      </IconButton>
    </header>
  );
}
