import { afterEach, expect, it, vi } from 'vitest';
import { signInAs } from '../../core/testing';
import { GroupsDB, MessagesDatabase } from '../../store';
import { senderPreferredLanguage, setPreferredLanguageGetter } from './index';

afterEach(() => {
  signInAs(null);
  vi.restoreAllMocks();
});

it.each([
  ['ana', null, 'es'],
  ['ana', 'g1', 'es'],
  ['bea', null, 'en'],
  ['bea', 'g1', 'fr'],
])('knows what %s speaks, in a chat of two or in the group %s: %s', async (id, group, language) => {
  signInAs('ana');
  setPreferredLanguageGetter(() => 'es');
  const chat = { preferred_language: 'en' } as never;
  vi.spyOn(MessagesDatabase.getInstance(), 'getConversation').mockResolvedValue(chat);
  const member = { preferred_language: 'fr' } as never;
  vi.spyOn(GroupsDB.getInstance(), 'getCachedMember').mockResolvedValue(member);
  const written = { sender_id: id, conversation_id: group ?? 'ana_bea', group_id: group };
  expect(await senderPreferredLanguage(written)).toBe(language);
});
