import type { ParseKeys } from 'i18next';
import {
  CalendarDays,
  CircleUserRound,
  Hash,
  type LucideIcon,
  Phone,
  ScrollText,
  UsersRound,
} from 'lucide-react';
import { isAllowListedAccount } from '../../core/allowList';

interface SidebarTab {
  path: string;
  label: ParseKeys;
  Icon: LucideIcon;
}

const TABS: SidebarTab[] = [
  { path: '/contacts', label: 'tabs.contacts', Icon: UsersRound },
  { path: '/meetings', label: 'tabs.meetings', Icon: CalendarDays },
  { path: '/actas', label: 'tabs.actas', Icon: ScrollText },
  { path: '/calls', label: 'tabs.calls', Icon: Phone },
  { path: '/phone-numbers', label: 'tabs.phoneNumbers', Icon: Hash },
  { path: '/account', label: 'tabs.account', Icon: CircleUserRound },
];

export const REFERRALS_PATH = '/account/referrals';

export function sidebarTabs(userId: string | undefined): SidebarTab[] {
  const hasPhoneNumbers = isAllowListedAccount(userId);
  return TABS.filter(({ path }) => path !== '/phone-numbers' || hasPhoneNumbers);
}

/** A tab is named by its path. Nothing in the sidebar stands for the chats but their rows. */
export function activeSidebarSection(path: string, isInPersonOpen: boolean): string | undefined {
  if (isInPersonOpen) return 'in-person';
  if (path === REFERRALS_PATH) return REFERRALS_PATH;
  if (path === '/' || path === '/messages' || path.startsWith('/chat/')) return 'chats';
  return TABS.find((tab) => path === tab.path || path.startsWith(`${tab.path}/`))?.path;
}
