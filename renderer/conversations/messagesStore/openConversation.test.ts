/*
 * Runs the real store against a service whose `getMessages` and `getConversation` are replaced.
 * Pages are cut from the end of `stored`, and `meanwhile` lets a test change something between
 * that cut and the store's receiving it. The store outlives the single test, so each begins with a
 * fresh history and an open chat and ends with a reset.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { signInAs } from '../../core/testing';
import { messagesService } from '../messages';
import { addMessagesToState } from './messageList';
import { useMessagesStore } from './messagesStore';

const { getState: state, setState } = useMessagesStore;
const CHAT = { id: 'ana_bea', user_id: 'bea', username: 'bea' };
const OTHER_CHAT = { id: 'ana_leo', user_id: 'leo', username: 'leo' };

/** What the database keeps, oldest first. */
let stored: MessageRow[];
/** Runs once the database has answered, before the store learns of it. */
let meanwhile: () => void;

const message = (id: string, sent_at: number, conversation_id = CHAT.id): MessageRow => ({
  id,
  conversation_id,
  sender_id: 'bea',
  receiver_id: 'ana',
  text: id,
  sent_at,
  is_local: 0,
});
/**
 * Number and time agree: m1 was sent at 1, m120 at 120.
 */
const history = (count: number, id = CHAT.id) =>
  Array.from({ length: count }, (_none, at) => message(`m${at + 1}`, at + 1, id));
const shown = () => state().messages.map(({ id }) => id);

beforeEach(() => {
  signInAs('ana');
  stored = history(120);
  meanwhile = () => {};
  const of = (id: string) => stored.filter(({ conversation_id }) => conversation_id === id);
  vi.spyOn(messagesService, 'getMessages').mockImplementation(async (id, size = 50, offset = 0) => {
    const all = of(id);
    // The store asks for one more than a page: 51 of 120 gives m70 to m120, of which it shows m71
    // onwards. Near the beginning the start would turn negative and count from the end, hence the
    // 0.
    const page = all.slice(Math.max(0, all.length - offset - size), all.length - offset);
    // Without this wait, `meanwhile` would run inside the store's call, before that has begun to
    // wait.
    await Promise.resolve();
    meanwhile();
    return page;
  });
  vi.spyOn(messagesService, 'getConversation').mockResolvedValue(null);
  // Older pages are dropped unless their conversation is the open one.
  state().setCurrentConversation(CHAT);
});

afterEach(() => {
  state().reset();
  vi.restoreAllMocks();
});

describe('scrolling back', () => {
  it('brings page after page until the first message', async () => {
    await state().loadMessages(CHAT.id);
    expect([shown().length, shown()[0], state().hasMoreMessages]).toEqual([50, 'm71', true]);
    // The second call finds `isLoadingMore` set already and returns at once.
    const twice = [state().loadMoreMessages(CHAT.id), state().loadMoreMessages(CHAT.id)];
    await Promise.all(twice);
    expect([shown().length, state().hasMoreMessages]).toEqual([100, true]);
    await state().loadMoreMessages(CHAT.id);
    expect([shown(), state().hasMoreMessages]).toEqual([stored.map(({ id }) => id), false]);
  });

  it('skips nothing after a message that came late', async () => {
    await state().loadMessages(CHAT.id);
    const late = message('late', 20.5);
    stored = stored.toSpliced(20, 0, late);
    // It is older than m71, so it is not shown yet. Counted as loaded, it would move the next
    // offset from 50 to 51, and m70 would be skipped.
    setState((now) => addMessagesToState(now, [late]));
    while (state().hasMoreMessages) await state().loadMoreMessages(CHAT.id);
    expect(shown()).toEqual(stored.map(({ id }) => id));
  });

  it('brings back what was let go, and lets go of no file that is on its way', async () => {
    await state().loadMessages(CHAT.id);
    // m75 lies in the part before m80 that would be let go, so nothing is cut while it is
    // uploading.
    const upload = { messageId: 'm75', conversationId: CHAT.id, percent: 0 };
    setState({ uploads: [upload] });
    state().keepMessagesFrom('m80');
    expect(shown()[0]).toBe('m71');
    setState({ uploads: [] });
    state().keepMessagesFrom('m80');
    expect(shown()[0]).toBe('m80');
    // With m80 to m120 left, the next offset is 41 and the page ends with m79.
    while (state().hasMoreMessages) await state().loadMoreMessages(CHAT.id);
    expect(shown()).toEqual(stored.map(({ id }) => id));
  });

  it('is over when another account signs in', async () => {
    await state().loadMessages(CHAT.id);
    meanwhile = () => signInAs('ben');
    await state().loadMoreMessages(CHAT.id);
    // The page is thrown away, yet the loading mark is cleared all the same.
    expect([shown().length, state().isLoadingMore]).toEqual([50, false]);
  });
});

describe('a conversation that is being loaded', () => {
  it('gives way to the one that was opened meanwhile', async () => {
    stored.push(message('of leo', 500, OTHER_CHAT.id));
    const first = state().loadMessages(CHAT.id);
    state().setCurrentConversation(OTHER_CHAT);
    await Promise.all([first, state().loadMessages(OTHER_CHAT.id)]);
    expect(shown()).toEqual(['of leo']);
    expect(state().currentConversation).toBe(OTHER_CHAT);
  });

  it('does not open again when it has been left', async () => {
    // With an answer here, a load that didn't check would put the conversation back on the screen.
    vi.mocked(messagesService.getConversation).mockResolvedValue({ ...CHAT, is_group: false });
    meanwhile = () => state().setCurrentConversation(null);
    await state().loadMessages(CHAT.id);
    expect(state()).toMatchObject({ currentConversation: null, messages: [], isLoading: false });
  });

  it('keeps what arrives during that', async () => {
    // Too late for the page that was cut, and not among those shown before, so it is added to the
    // page.
    meanwhile = () => setState((now) => addMessagesToState(now, [message('new', 1000)]));
    await state().loadMessages(CHAT.id);
    expect(shown().slice(-2)).toEqual(['m120', 'new']);
  });

  it('shows as much as before when it is only refreshed', async () => {
    await state().loadMessages(CHAT.id);
    await state().loadMoreMessages(CHAT.id);
    // The refresh asks for as many as are shown, 100, so m20 moves up to fill the gap.
    stored = stored.filter(({ id }) => id !== 'm100');
    await state().loadMessages(CHAT.id, false);
    expect([shown().length, shown().includes('m100')]).toEqual([100, false]);
  });

  it('keeps what was shown before a break, unless too many came during it', async () => {
    await state().loadMessages(CHAT.id);
    // The newest 50 begin at m451 and don't reach back to m71. A second read of up to 550 does,
    // and is cut to m71 to m500, which makes 430.
    stored = history(500);
    await state().loadMessages(CHAT.id, false);
    expect([shown()[0], shown().length, state().hasMoreMessages]).toEqual(['m71', 430, true]);
    // Now even 430 + 500 messages reach back only to m1071, so the newest 430 replace what was
    // shown.
    stored = history(2000);
    await state().loadMessages(CHAT.id, false);
    expect([shown().at(-1), shown().length]).toEqual(['m2000', 430]);
  });
});

it('adds a message at its time, once, and never a deleted one', () => {
  const messages = [message('a', 1), message('b', 3), message('c', 3)];
  const loaded = { messages, hasMoreMessages: false };
  const add = (...added: MessageRow[]) =>
    addMessagesToState(loaded, added).messages.map(({ id }) => id);
  expect(add(message('new', 3))).toEqual(['a', 'b', 'c', 'new']);
  expect(add(message('new', 2))).toEqual(['a', 'new', 'b', 'c']);
  // Older than all others, but let in because no older page is left to bring it.
  expect(add(message('new', 0))).toEqual(['new', 'a', 'b', 'c']);
  // The very same object comes back when nothing is added; b is known by its id, whatever its
  // time.
  expect(
    addMessagesToState(loaded, [{ ...message('gone', 9), deleted_at: 1 }, message('b', 9)]),
  ).toBe(loaded);
});
