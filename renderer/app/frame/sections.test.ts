import { expect, it, vi } from 'vitest';
import { activeSidebarSection, sidebarTabs } from './sections';

vi.mock('../../core/allowList', () => ({ isAllowListedAccount: (id: string) => id === 'chosen' }));

it.each([
  ['/actas', '/actas'],
  ['/meetings/m1/chat', '/meetings'],
  ['/account/sessions', '/account'],
  ['/account/referrals', '/account/referrals'],
  ['/chat/a_b', 'chats'],
  ['/', 'chats'],
  ['/callsign', undefined],
  ['/new-group', undefined],
])('marks on %s the section %s, unless the in-person window is open', (path, section) => {
  expect(activeSidebarSection(path, false)).toBe(section);
  expect(activeSidebarSection(path, true)).toBe('in-person');
});

it('shows the phone numbers only to who may use them', () => {
  const paths = (userId: string) => sidebarTabs(userId).map(({ path }) => path);
  expect(paths('ana')).toEqual(['/contacts', '/meetings', '/actas', '/calls', '/account']);
  expect(paths('chosen').slice(3)).toEqual(['/calls', '/phone-numbers', '/account']);
});
