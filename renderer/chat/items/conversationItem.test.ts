import { expect, it } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { chatItemKind, chatItemStatus, parseReadBy, toChatItem } from './conversationItem';
import { canDeleteMessageForEveryone, canEditMessage } from './timeRules';

const row = (fields: object = {}) =>
  ({
    id: 'm1',
    conversation_id: 'ana_me',
    sender_id: 'ana',
    receiver_id: 'me',
    text: 'Hola',
    sent_at: 1000,
    is_local: 0,
    ...fields,
  }) as MessageRow;
const names = (userId: string) => (userId === 'ana' ? ' Ana Ruiz ' : undefined);

it('shows a stored file with its details, and the name its sender goes by', () => {
  const file = row({
    message_type: 'document',
    file_url: '/files/f1',
    metadata: '{"filename":"a.pdf","file_size":7,"mime_type":"application/pdf"}',
    replied_to_message_id: 'm0',
    forwarded: 1,
    edited_at: 5,
  });
  expect(toChatItem(file, names)).toMatchObject({
    author: { id: 'ana', name: 'Ana Ruiz', isGuest: false },
    isMine: false,
    edited: true,
    forwarded: true,
    kind: 'document',
    repliedToId: 'm0',
    attachment: { id: 'm1', name: 'a.pdf', size: 7, mimeType: 'application/pdf', url: '/files/f1' },
  });
  const unknown = row({ sender_id: 'luis', sender_username: 'luis.m', message_type: 'voice' });
  expect(toChatItem(unknown, names)).toMatchObject({ author: { name: 'luis.m' }, kind: 'text' });
  expect(toChatItem(unknown, names).attachment).toBeUndefined();
  const broken = toChatItem(row({ message_type: 'image', metadata: '{broken' }), names);
  expect(broken.attachment).toMatchObject({ id: 'm1', name: '', size: 0, mimeType: '' });
});

it.each([
  ['without words is a document', { text: ' ', file_id: 'f1' }, 'document', 'f1'],
  ['with words is a text', { text: 'Hola', file_id: 'f1' }, 'text', undefined],
  ['that is not there says nothing by itself', { text: '' }, 'text', undefined],
])('a file of an unknown kind %s', (_name, fields, kind, fileId) => {
  const item = toChatItem(row({ message_type: 'sticker', ...fields }), names);
  expect([item.kind, item.attachment?.id, item.text]).toEqual([kind, fileId, fields.text]);
});

it.each([
  [{ is_local: 0, read: 1 }, undefined],
  [{ is_local: 1, send_status: 'failed', read: 1 }, 'failed'],
  [{ is_local: 1, send_status: 'pending' }, 'sending'],
  [{ is_local: 1, send_status: 'sent', delivered: 1, read: 1 }, 'read'],
  [{ is_local: 1, send_status: 'sent', delivered: 1 }, 'delivered'],
  [{ is_local: 1 }, 'sent'],
])('marks %j as %s', (fields, status) => expect(chatItemStatus(row(fields))).toBe(status));

it.each([
  [{ translation_timestamp: 6, edited_at: 5 }, true],
  [{ translation_timestamp: 4, edited_at: 5 }, false],
  [{ edited_at: 5 }, false],
  [{}, true],
])('with %j, shows the translation: %s', (fields, isShown) => {
  const { translation } = toChatItem(
    row({ translated_text: 'Hello', translated_to: 'en', ...fields }),
    names,
  );
  expect(translation).toEqual(isShown ? { text: 'Hello', toLang: 'en' } : null);
});

it('reads kinds and readers only where they make sense', () => {
  expect(['system', 'sticker', null].map(chatItemKind)).toEqual(['system', 'text', 'text']);
  expect(['["a",7,"b"]', '{"a":1}', '[broken', ' ', null].map(parseReadBy)).toEqual([
    ['a', 'b'],
    [],
    [],
    [],
    [],
  ]);
});

const MINUTE_MS = 60_000;
it.each([
  [{ is_local: 1 }, 15 * MINUTE_MS, true, true],
  [{ is_local: 1 }, 15 * MINUTE_MS + 1, false, true],
  [{ is_local: 1 }, 60 * MINUTE_MS, false, true],
  [{ is_local: 1 }, 60 * MINUTE_MS + 1, false, false],
  [{ is_local: 1, message_type: 'image' }, 0, false, true],
  [{ is_local: 0 }, 0, false, false],
])('of %j after %i ms: correct %s, delete for all %s', (fields, age, canEdit, canDelete) => {
  const message = row(fields);
  const now = message.sent_at + age;
  expect(canEditMessage(message, now)).toBe(canEdit);
  expect(canDeleteMessageForEveryone(message, now)).toBe(canDelete);
});
