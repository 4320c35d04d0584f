/*
 * Checks what the call history shows without rendering it: how an entry is read from one person's
 * side, which chat it leads to, and how entries are gathered under day headings. The entries are
 * partial objects, so each case names just the fields that matter to it. The last test runs
 * grouping and labelling together, since a heading needs both.
 */
import type { TFunction } from 'i18next';
import { expect, it } from 'vitest';
import type { CallHistoryEntry } from './callHistoryApi';
import { describeHistoryCall, directConversationFor } from './describeHistoryCall';
import { groupHistoryByDay, historyDayLabel } from './historyDays';

const person = (id: string) => ({ id, name: id.toUpperCase(), avatar_url: null });
const [ana, ben, cleo, dan] = [person('ana'), person('ben'), person('cleo'), person('dan')];
/**
 * Spread into a case to make it a call that was picked up. The cases below show that this alone
 * doesn't settle the outcome: a rejected status still gives 'rejected', and a pending one gives
 * 'ongoing'.
 */
const answered = { answered_at: '2027-01-01T10:00:00Z', duration_seconds: 59 };

// Each row holds the fields, the outcome, the name of the other side and the number of others, all
// seen by ana. A group of ana, ben, cleo and dan counts 3, because she is left out of her own
// count.
it.each<[Partial<CallHistoryEntry>, string, string, number]>([
  [{ outgoing: true, with: ben, created_by: ana, ...answered }, 'answered', 'BEN', 1],
  [{ outgoing: true, created_by: ana }, 'unanswered', '', 0],
  [{ with: ana, created_by: ben }, 'missed', 'BEN', 1],
  [{ with: ana, created_by: ben, status: 'pending', ...answered }, 'ongoing', 'BEN', 1],
  [{ outgoing: true, with: ben, status: 'rejected', ...answered }, 'rejected', 'BEN', 1],
  [{ is_group: true, created_by: ben, participants: [ana, ben, cleo, dan] }, 'missed', 'BEN', 3],
  [{ is_group: true, created_by: ben }, 'missed', 'BEN', 0],
  [{ is_group: true, outgoing: true, created_by: ana, participants: [ana] }, 'unanswered', '', 0],
])('reads %j', (fields, outcome, otherSide, othersCount) => {
  const about = describeHistoryCall({ id: 'c1', ...fields }, 'ana');
  expect(about).toMatchObject({ outcome, otherSide, othersCount });
});

it('opens the same chat whoever has called, and none without another person', () => {
  const chatOf = (fields: Partial<CallHistoryEntry>) =>
    directConversationFor({ id: 'c1', type: 'video', ...fields }, 'cleo');
  // The id is the same in both directions: cleo calling ben and ben calling cleo both give
  // 'ben_cleo'.
  const chat = { conversationId: 'ben_cleo', userId: 'ben', sugerirLlamada: 'video' };
  expect(chatOf({ outgoing: true, with: ben })).toMatchObject(chat);
  expect(chatOf({ with: cleo, created_by: ben })).toMatchObject(chat);
  // Nobody calls again whom they are talking with.
  expect(chatOf({ status: 'active', with: cleo, created_by: ben })).not.toHaveProperty(
    'sugerirLlamada',
  );
  expect(chatOf({ outgoing: true, with: null })).toBeUndefined();
  expect(chatOf({ outgoing: true, with: person('') })).toBeUndefined();
  expect(chatOf({ is_group: true, created_by: ben })).toBeUndefined();
});

it('gives each day a heading, again when it comes back, and leaves out what has no time', () => {
  // No offset is given, so these are read as local time and the test holds in any time zone.
  // 'never' can't be parsed; its entry is dropped and doesn't split the two calls around it, hence
  // 2 under the first heading.
  const times = ['2027-03-02T12:00', 'never', '2027-03-02T09:00', '2027-03-01T12:00'];
  const calls = [...times, '2027-03-02T08:00', '2026-10-05T08:00'].map((created_at) => ({
    id: created_at,
    created_at,
  }));
  const t = ((key: string) => key) as unknown as TFunction;
  const today = new Date('2027-03-02T23:59');
  const days = groupHistoryByDay(calls).map(
    (day) => `${historyDayLabel(day.date, today, t, 'es')}: ${day.calls.length}`,
  );
  expect(days).toEqual([
    'callHistory.today: 2',
    'callHistory.yesterday: 1',
    'callHistory.today: 1',
    '5 de octubre de 2026: 1',
  ]);
});
