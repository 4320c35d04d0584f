import { act, useState } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useMessagesStore } from '../../conversations';
import { render } from '../../core/testing';
import { useConversationOpening } from './useConversationOpening';

const initial = useMessagesStore.getState();
const { getState: state } = useMessagesStore;
const loadMessages = vi.fn(async (_id: string, _reset?: boolean) => {});
const markConversationAsRead = vi.fn(async (_id: string) => {});
let page: Awaited<ReturnType<typeof render>>;
let change: (peer: { userId: string; isOnline: boolean }) => void;

function Probe() {
  const [peer, setPeer] = useState({ userId: 'ana', isOnline: false });
  change = setPeer;
  const { userId } = peer;
  const conversationId = `${userId}_me`;
  useConversationOpening({ ...peer, conversationId, username: userId, isGroup: false });
  return null;
}

beforeEach(async () => {
  vi.useFakeTimers();
  useMessagesStore.setState({ loadMessages, markConversationAsRead });
  page = await render(<Probe />);
});
afterEach(async () => {
  await page.unmount();
  vi.runAllTimers();
  vi.useRealTimers();
  vi.clearAllMocks();
  vi.restoreAllMocks();
  useMessagesStore.setState(initial, true);
});

const show = (userId: string, isOnline = false) => act(async () => change({ userId, isOnline }));
const loads = () => loadMessages.mock.calls.map(([id]) => id);

it('loads once for openings that follow each other, and anew after another conversation', async () => {
  await show('ana', true);
  expect(loads()).toEqual(['ana_me']);
  await show('leo');
  await show('ana');
  expect(loads()).toEqual(['ana_me', 'leo_me', 'ana_me']);
  expect(state().currentConversation).toMatchObject({ id: 'ana_me', user_id: 'ana' });
});

it('loads anew what was left before it was there, and does not call it read', async () => {
  let arrive = () => {};
  loadMessages.mockImplementationOnce(() => new Promise((resolve) => (arrive = resolve)));
  await show('leo');
  await page.unmount();
  await act(async () => arrive());
  page = await render(<Probe />);
  await show('leo');
  expect(loads()).toEqual(['ana_me', 'leo_me', 'ana_me', 'leo_me']);
  expect(markConversationAsRead.mock.calls.flat()).toEqual(['ana_me', 'ana_me', 'leo_me']);
});

it('takes the coming and going of the other person for no sign that anybody reads', async () => {
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  vi.runAllTimers();
  await show('ana', true);
  expect(markConversationAsRead).toHaveBeenCalledTimes(1);
  // The messages on the screen stay where they are.
  expect(loadMessages.mock.lastCall).toEqual(['ana_me', false]);
  vi.runAllTimers();
  hasFocus.mockReturnValue(true);
  await show('ana', false);
  expect(markConversationAsRead).toHaveBeenCalledTimes(2);
});

it('stays open when it is deleted from the list', async () => {
  await act(async () => state().setCurrentConversation(null));
  expect(state().currentConversation).toMatchObject({ id: 'ana_me' });
  await page.unmount();
  expect(state().currentConversation).toBeNull();
});
