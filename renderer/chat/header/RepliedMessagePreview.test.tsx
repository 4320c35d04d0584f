import i18next from 'i18next';
import { initReactI18next } from 'react-i18next';
import { afterEach, beforeAll, expect, it, vi } from 'vitest';
import type { GroupMemberCacheRow, MessageRow } from '../../../bridge';
import { render } from '../../core/testing';
import { GroupsDB, MessagesDatabase } from '../../store';
import { RepliedMessagePreview } from './RepliedMessagePreview';

beforeAll(() => i18next.use(initReactI18next).init({ resources: {} }));
afterEach(() => {
  vi.restoreAllMocks();
});

const NOTE = { sender_id: 'ana', message_type: 'audio', metadata: '{"duration":65}' };
it.each([
  [{ ...NOTE, sender_username: 'bea77' }, 'Bea🎤 chat.messageTypes.audio 1:05'],
  [{ ...NOTE, is_local: 1, sender_username: 'ana' }, 'chat.you🎤 chat.messageTypes.audio 1:05'],
  [{ ...NOTE, text: 'Hola', group_id: 'g1', sender_username: 'ana' }, 'Ana GilHola'],
  [{ ...NOTE, text: 'Hola', group_id: 'g1', sender_id: 'leo', sender_username: 'leo' }, 'leoHola'],
  [{ ...NOTE, text: 'Hola' }, 'BeaHola'],
  // It may be kept for a while with what it said.
  [{ ...NOTE, text: 'Hola', deleted_at: 1 }, '↩ chat.replyUnavailable'],
  [null, '↩ chat.replyUnavailable'],
])('quotes %j as "%s"', async (row, quote) => {
  const find = vi.spyOn(MessagesDatabase.getInstance(), 'getMessageById');
  find.mockResolvedValue(row as MessageRow | null);
  vi.spyOn(GroupsDB.getInstance(), 'getCachedMember').mockImplementation(async (_group, id) =>
    id === 'ana' ? ({ display_name: 'Ana Gil' } as GroupMemberCacheRow) : null,
  );
  const page = await render(<RepliedMessagePreview repliedToId="m1" contactName="Bea" />);
  expect(page.container.textContent).toBe(quote);
  await page.unmount();
});
