/*
 * Checks when `useShownMessages` follows the messages store at once and when it holds arrivals
 * back. `show` replaces the store's messages, and `shown` reads the ids that the screen would
 * draw.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { useMessagesStore, useShownMessages } from '.';

const row = (id: string, fields: Partial<MessageRow> = {}) =>
  ({ id, conversation_id: 'ana_bea', is_local: 0, ...fields }) as MessageRow;
const show = (...messages: MessageRow[]) => useMessagesStore.setState({ messages });
const shown = () => useShownMessages.getState().map(({ id }) => id);

afterEach(() => {
  // An empty list is passed on at once, and the next test's first messages then find nothing shown
  // and don't count as arrivals.
  show();
  vi.useRealTimers();
});

it('shows the first of many messages at once, and the others together as they are by then', () => {
  vi.useFakeTimers();
  show(row('1'));
  show(row('1'), row('2'));
  expect(shown()).toEqual(['1', '2']);
  show(row('1'), row('2'), row('3'));
  show(row('1'), row('2'), row('3', { file_status: 'downloaded' }), row('4'));
  expect(shown()).toEqual(['1', '2']);
  vi.advanceTimersByTime(500);
  // What is drawn after the interval is read from the store at that moment, so message 3 comes
  // with its later `file_status`.
  expect(shown()).toEqual(['1', '2', '3', '4']);
  expect(useShownMessages.getState()[2]?.file_status).toBe('downloaded');
});

it('lets neither own messages wait, nor older ones, nor another conversation, nor what goes', () => {
  vi.useFakeTimers();
  show(row('1'));
  show(row('1'), row('2'));
  // One own message among the news is enough to show the whole list, message 3 included.
  show(row('1'), row('2'), row('3'), row('4', { is_local: 1 }));
  expect(shown()).toEqual(['1', '2', '3', '4']);
  show(row('2'), row('3'));
  expect(shown()).toEqual(['2', '3']);
  useMessagesStore.setState({ isLoadingMore: true });
  show(row('1'), row('2'), row('3'));
  useMessagesStore.setState({ isLoadingMore: false });
  expect(shown()).toEqual(['1', '2', '3']);
  show(row('5', { conversation_id: 'ana_leo' }));
  expect(shown()).toEqual(['5']);
});
