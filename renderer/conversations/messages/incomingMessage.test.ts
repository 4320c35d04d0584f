import { describe, expect, it } from 'vitest';
import { directPeer, readIncomingMessage, toMessageRow } from './incomingMessage';

const direct = {
  id: 'm1',
  conversation_type: 'direct',
  sender_id: 'bea',
  sender_username: 'beatriz',
  receiver_id: 'ana',
  type: 'text',
  text: 'Hola',
  sent_at: 1000,
};
const ofGroup = { ...direct, conversation_type: 'group', group_id: 'g1' };

function rowOf(payload: unknown, myId = 'ana') {
  const message = readIncomingMessage(payload);
  return message && toMessageRow(message, myId);
}

it.each([
  ['of somebody else', direct, 'ana', { receiver_id: 'ana', is_local: 0, delivered: 1 }],
  ['of one’s other device', direct, 'bea', { receiver_id: 'ana', is_local: 1, delivered: 0 }],
  [
    'of a group',
    ofGroup,
    'ana',
    { conversation_id: 'g1', receiver_id: 'g1', is_local: 0, delivered: 0 },
  ],
])('stores a message %s in its conversation', (_name, payload, myId, expected) => {
  expect(rowOf(payload, myId)).toMatchObject({
    conversation_id: 'ana_bea',
    sender_id: 'bea',
    text: 'Hola',
    sent_at: 1000,
    read: 0,
    file_status: null,
    ...expected,
  });
});

it.each([
  ['nothing', null],
  ['a list', [direct]],
  ['an id that is no text', { ...direct, id: { $ne: 1 } }],
  ['a sender that is no text', { ...direct, sender_id: ['bea'] }],
  ['only oneself', { ...direct, sender_id: 'ana' }],
  ['a group without an id', { ...ofGroup, group_id: 7 }],
  ['the chat of two people for a group', { ...ofGroup, group_id: 'ana_carl' }],
])('finds no conversation for %s', (_name, payload) => {
  expect(rowOf(payload)).toBeNull();
});

it('leaves out what is not of its kind, and stores the rest', () => {
  const broken = {
    ...direct,
    type: 'constructor',
    text: { toString: 'x' },
    sent_at: '2000',
    sender_username: ['bea'],
    file_url: { href: 'https://example.org' },
    metadata: '{"filename":"a.pdf"}',
    expires_at: 'tomorrow',
    link_preview: { url: 'https://example.org', title: { html: '<b>' } },
  };
  expect(rowOf(broken)).toMatchObject({
    message_type: 'text',
    text: '',
    sent_at: 2000,
    sender_username: null,
    file_url: null,
    metadata: '{"filename":"a.pdf"}',
    expires_at: null,
    link_preview: '{"url":"https://example.org"}',
  });
});

it.each([
  ['beyond all dates', 8.7e15],
  ['before all dates', -8.7e15],
  ['in another year', Date.now() + 400 * 24 * 3_600_000],
  ['no number', Number.NaN],
])('dates a message by its arrival when its sender’s time is %s', (_name, sent_at) => {
  const before = Date.now();
  const row = rowOf({ ...direct, sent_at, expires_at: 8.7e15 });
  expect(row?.sent_at).toBeGreaterThanOrEqual(before);
  expect(row?.sent_at).toBeLessThanOrEqual(Date.now());
  expect(row?.expires_at).toBeNull();
});

describe('the other person of a direct message', () => {
  it.each([
    [{ sender_id: 'a9', receiver_id: 'b1' }, 'b1', 'a9'],
    [{ sender_id: 'a9', receiver_id: 'b1' }, 'a9', 'b1'],
  ])('is the one who is not oneself: %o for %s', (message, myId, otherUserId) => {
    expect(directPeer(message, myId)).toMatchObject({ otherUserId, conversationId: 'a9_b1' });
  });

  it('is nobody for who is not signed in', () => {
    expect(directPeer({ sender_id: 'a9', receiver_id: 'b1' }, null)).toBeNull();
  });
});
