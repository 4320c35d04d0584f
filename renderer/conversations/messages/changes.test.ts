import i18next, { type ParseKeys } from 'i18next';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { GroupRow, MessageRow } from '../../../bridge';
import { USER_DATA_KEY } from '../../core/constants';
import { i18nReady } from '../../core/language';
import { messagingSocketService } from '../../core/sockets';
import { storage } from '../../core/storage';
import { fakeService, signInAs } from '../../core/testing';
import { GroupsDB, MessagesDatabase } from '../../store';
import { currentUserHelper } from './currentUser';
import { messagesService } from './messagesService';

const database = MessagesDatabase.getInstance();
const HOUR_MS = 60 * 60_000;

let service: ReturnType<typeof fakeService>;

beforeEach(async () => {
  await i18nReady;
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.useFakeTimers({ now: 10 * HOUR_MS });
  service = fakeService();
  signInAs('ana');
  storage.setObject(USER_DATA_KEY, { id: 'ana', username: 'ana' });
  vi.spyOn(database, 'updateMessage').mockResolvedValue();
  vi.spyOn(database, 'markMessageAsDeleted').mockResolvedValue();
  vi.spyOn(database, 'markConversationAsRead').mockResolvedValue();
  vi.spyOn(messagingSocketService, 'emit').mockReturnValue();
});

afterEach(() => {
  currentUserHelper.reset();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  localStorage.clear();
});

const message = (id: string, fields: Partial<MessageRow> = {}) =>
  ({ id, sender_id: 'ana', receiver_id: 'bea', sent_at: 9 * HOUR_MS, ...fields }) as MessageRow;

it.each([
  ['a message of the last hour', message('m1'), undefined],
  ['an older one', message('m1', { sent_at: 9 * HOUR_MS - 1 }), 'chat.errors.deleteTooOld'],
  ['another’s', message('m1', { sender_id: 'bea' }), 'Solo puedes borrar tus propios mensajes'],
  ['one that is not there', null, 'Mensaje no encontrado'],
  ['one in a group', message('m1', { group_id: 'g1' }), undefined],
  ['one in a group that was left', message('m1', { group_id: 'g2' }), 'chat.errors.deleteFailed'],
  ['one in a group that is no more', message('m1', { group_id: 'g3' }), 'chat.errors.deleteFailed'],
])('deletes %s for everyone, or says why not', async (_name, stored, refusal) => {
  vi.spyOn(database, 'getMessage').mockResolvedValue(stored);
  const groups = GroupsDB.getInstance();
  vi.spyOn(groups, 'getGroup').mockImplementation(async (id) =>
    id === 'g3' ? null : ({ id } as GroupRow),
  );
  vi.spyOn(database, 'getDeletedConversationIds').mockResolvedValue(new Set(['g3']));
  vi.spyOn(groups, 'isMember').mockImplementation(async (id) => id === 'g1');
  vi.spyOn(groups, 'getGroupMemberCount').mockResolvedValue(2);
  const error = refusal?.startsWith('chat.') ? i18next.t(refusal as ParseKeys) : refusal;
  expect(await messagesService.deleteMessageForEveryone('m1')).toEqual(
    refusal ? { success: false, error } : { success: true },
  );
  const times = refusal ? 0 : 1;
  expect(messagingSocketService.emit).toHaveBeenCalledTimes(times);
  expect(database.markMessageAsDeleted).toHaveBeenCalledTimes(times);
});

it('changes a text only when the service took the correction', async () => {
  expect(await messagesService.editMessage('m1', 'Hola')).toBe(false);
  expect(database.updateMessage).not.toHaveBeenCalled();
  service.replies['PATCH /messages/m1'] = {};
  expect(await messagesService.editMessage('m1', 'Hola')).toBe(true);
  expect(vi.mocked(database.updateMessage).mock.calls).toEqual([
    ['m1', expect.objectContaining({ text: 'Hola', translated_text: null, edited_at: Date.now() })],
    ['m1', { link_preview: null }],
  ]);
});

it('changes nothing for the next account, which may have the same message', async () => {
  service.replies['PATCH /messages/m1'] = () => {
    signInAs('ben');
    return {};
  };
  expect(await messagesService.editMessage('m1', 'Hola')).toBe(false);
  expect(database.updateMessage).not.toHaveBeenCalled();

  signInAs('ana');
  vi.spyOn(database, 'getMessage').mockImplementation(async () => {
    signInAs('ben');
    return message('m1');
  });
  const deletion = messagesService.deleteMessageForEveryone('m1');
  await expect(deletion).rejects.toThrow('ACCOUNT_CHANGED');
  expect(messagingSocketService.emit).not.toHaveBeenCalled();
});

describe('reading a conversation', () => {
  const receipts = () => vi.mocked(messagingSocketService.emit).mock.calls.map(([, data]) => data);

  it.each([
    ['a_b', 'direct'],
    ['a_b_c', 'direct'],
    ['g1', 'group'],
    ['p1_p2_p3_p4_p5', 'group'],
  ])('of the id %s is told as %s', async (id, conversation_type) => {
    const theirs = message('theirs', { sender_id: 'bea', is_local: 0 });
    const page = [theirs, message('mine', { is_local: 1 })];
    vi.spyOn(database, 'getMessages').mockResolvedValue(page);
    await messagesService.markConversationAsRead(id);
    expect(receipts()).toEqual([
      {
        message_id: 'theirs',
        sender_id: 'bea',
        reader_id: 'ana',
        receiver_id: 'ana',
        group_id: conversation_type === 'group' ? id : undefined,
        conversation_type,
      },
    ]);
  });

  it('is told also below fifty messages of one’s own', async () => {
    const own = Array.from({ length: 50 }, (_, at) => message(`m${at}`, { is_local: 1 }));
    vi.spyOn(database, 'getMessages').mockResolvedValue(own);
    const theirs = message('theirs', { sender_id: 'bea', is_local: 0 });
    vi.spyOn(database, 'getNewestReceived').mockResolvedValue(theirs);
    await messagesService.markConversationAsRead('ana_zoe');
    expect(receipts()).toMatchObject([{ message_id: 'theirs' }]);
  });

  it('is told once for the same messages, however often a screen says so', async () => {
    const first = message('m1', { sender_id: 'bea', is_local: 0 });
    const getMessages = vi.spyOn(database, 'getMessages').mockResolvedValue([first]);
    const read = () => messagesService.markConversationAsRead('ana_bea');
    await read();
    vi.advanceTimersByTime(100);
    await read();
    expect(receipts()).toHaveLength(1);
    const second = { ...first, id: 'm2' };
    getMessages.mockResolvedValue([first, second]);
    await read();
    // Words overtake a picture, which then comes above them.
    getMessages.mockResolvedValue([first, { ...first, id: 'picture' }, second]);
    await read();
    expect(receipts().map((receipt) => 'message_id' in receipt && receipt.message_id)).toEqual([
      'm1',
      'm2',
      'm2',
    ]);
  });
});
