import { Gift, Languages, type LucideIcon } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { AuthStore } from '../../core/session';
import { moveFocus } from '../../core/ui';
import { PageLink } from '../PageLink';
import { activeSidebarSection, REFERRALS_PATH, sidebarTabs } from './sections';
import { useInPersonWindow } from './useInPersonWindow';

/** The tabs, and the two buttons after them. */
export function SidebarNavigation({ isCollapsed }: { isCollapsed: boolean }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const userId = AuthStore((state) => state.user?.id);
  const inPerson = useInPersonWindow();
  const active = activeSidebarSection(pathname, inPerson.isOpen);
  const list = useRef<HTMLElement>(null);

  const moveWithKeys = (event: KeyboardEvent) => {
    const entries = [...(list.current?.querySelectorAll<HTMLElement>('.sidebar-entry') ?? [])];
    const columns = isCollapsed ? 1 : 2;
    const isVertical = event.key === 'ArrowUp' || event.key === 'ArrowDown';
    const column = entries.indexOf(document.activeElement as HTMLElement) % columns;
    moveFocus(
      event,
      isVertical ? entries.filter((_entry, place) => place % columns === column) : entries,
    );
  };

  const entry = (section: string, label: string, Icon: LucideIcon) => ({
    className: 'sidebar-entry',
    title: isCollapsed ? label : undefined,
    'aria-label': isCollapsed ? label : undefined,
    'aria-current': section === active ? ('page' as const) : undefined,
    children: (
      <>
        <Icon size={isCollapsed ? 18 : 16} />
        {!isCollapsed && <span>{label}</span>}
      </>
    ) satisfies ReactNode,
  });

  return (
    <nav ref={list} className="sidebar-navigation" onKeyDown={moveWithKeys}>
      {sidebarTabs(userId).map(({ path, label, Icon }) => (
        <PageLink key={path} to={path} {...entry(path, t(label), Icon)} />
      ))}
      <button
        type="button"
        onClick={inPerson.open}
        {...entry('in-person', t('tabs.localTranslation'), Languages)}
      />
      <button
        type="button"
        onClick={() => navigate(REFERRALS_PATH)}
        {...entry(REFERRALS_PATH, t('referrals.title'), Gift)}
      />
    </nav>
  );
}
