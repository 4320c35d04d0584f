import i18next from 'i18next';
import { act, type ReactNode } from 'react';
import { initReactI18next } from 'react-i18next';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { GroupMemberCacheRow, GroupRow, MessageRow } from '../../../bridge';
import { LanguageCodesProvider } from '../../core/configuration';
import { render } from '../../core/testing';
import { type Contact, ContactsStore, contactsService, groupsService } from '../../people';
import { GroupsDB } from '../../store';
import { ForwardModal, MessageInfoModal, TranslateToModal } from '.';

const JOSE = { id: 'e1', odooId: 'u1', userId: 'u1', username: 'jose', displayName: 'José' };
const EVA = { id: 'e2', odooId: 'u2', userId: 'u2', username: 'eva', isOnline: false };
const GROUP = { id: 'g1', name: 'Viaje' };
let page: Awaited<ReturnType<typeof render>>;

beforeAll(() => i18next.use(initReactI18next).init({ resources: {} }));
beforeEach(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(async () => {
  await page.unmount();
  vi.restoreAllMocks();
});

const open = async (modal: ReactNode) => {
  page = await render(modal);
};
const buttons = () => [...page.container.querySelectorAll('button')];
const press = (text: string) =>
  act(async () =>
    buttons()
      .find(({ textContent }) => textContent?.includes(text))
      ?.click(),
  );
const type = (text: string) =>
  act(async () => {
    const field = page.container.querySelector('input');
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value') ?? {};
    set?.call(field, text);
    field?.dispatchEvent(new Event('input', { bubbles: true }));
  });

it('sends on to people and groups in the order in which they were chosen', async () => {
  const load = vi.spyOn(contactsService, 'getContacts').mockRejectedValueOnce(new Error('offline'));
  load.mockResolvedValue([JOSE, EVA] as Contact[]);
  const groups = [GROUP, { id: 'g2', name: 'Viaje de antes' }] as GroupRow[];
  vi.spyOn(groupsService, 'getUserGroupsFromDB').mockResolvedValue(groups);
  vi.spyOn(groupsService, 'wasLeft').mockImplementation(async (id) => id === 'g2');
  const onForward = vi.fn();
  await open(<ForwardModal visible messageCount={1} onClose={() => {}} onForward={onForward} />);
  expect(page.container.textContent).toContain('chat.forwardTo.loadFailed');
  await press('common.retry');
  expect(buttons().at(-1)?.disabled).toBe(true);
  expect(page.container.textContent).not.toContain('Viaje de antes');
  await press('Viaje');
  await press('@eva');
  await type('JOSE');
  expect(page.container.querySelectorAll('li')).toHaveLength(1);
  await press('@jose');
  await type('');
  await press('@eva');
  await press('chat.forwardTo.sendTo');
  expect(onForward.mock.lastCall).toEqual([['g1', 'u1']]);
});

it('offers every language but that of the message', async () => {
  const modal = (codes: string[]) => (
    <LanguageCodesProvider codes={codes}>
      <TranslateToModal visible idiomaDeOrigen="fr" onClose={() => {}} onElegir={() => {}} />
    </LanguageCodesProvider>
  );
  await open(modal(['es', 'fr']));
  expect(buttons().map(({ textContent }) => textContent)).toEqual(['Español', 'common.close']);
  await page.unmount();
  await open(modal(['fr']));
  expect(page.container.textContent).toContain('account.language.notLoaded');
});

it('tells who of a group has read a message', async () => {
  ContactsStore.setState({ contacts: [JOSE] as Contact[] });
  const groups = GroupsDB.getInstance();
  vi.spyOn(groups, 'cacheGroupMembersBatch').mockResolvedValue();
  const zoe = { user_id: 'u7', username: 'zoe' } as GroupMemberCacheRow;
  vi.spyOn(groups, 'getAllCachedMembers').mockResolvedValue([zoe]);
  const message = { id: 'm1', group_id: 'g1', read_by: '["u1","u7","u8"]', read: 1 };
  await open(<MessageInfoModal visible message={message as MessageRow} onClose={() => {}} />);
  const readers = [...page.container.querySelectorAll('li')].map(({ textContent }) => textContent);
  expect(readers.join()).toMatch(/José.*zoe.*common.unknownUser/);
  expect(page.container.textContent).not.toContain('chat.messageInfo.delivered');
});

it.each([
  ['failed', 'chat.errors.sendFailed'],
  ['pending', 'chat.messageInfo.sending'],
])('says of a message that is %s no more than that', async (send_status, words) => {
  const message = { id: 'm1', sent_at: 0, is_local: 1, send_status } as MessageRow;
  await open(<MessageInfoModal visible message={message} onClose={() => {}} />);
  const text = page.container.textContent;
  expect([text?.includes(words), text?.includes('chat.messageInfo.sent')]).toEqual([true, false]);
});
