import { createElement } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { GroupRow, MessageRow } from '../../../bridge';
import { synchroniseSoon, syncService, useMessagesStore } from '../../conversations';
import { messagingSocketService } from '../../core/sockets';
import { render } from '../../core/testing';
import { GroupsStore, groupsService } from '../../people';
import { clearStartupDone, markStartupDone } from '../startupDone';
import { createDropTracker, useSyncAlReconectar } from './reconnectResync';

afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

it.each([
  ['the first connection', [undefined], 1],
  ['a drop that the service bridged', ['drop', true], 0],
  ['a drop', ['drop', false], 1],
  ['a drop, when nobody knows whether something is missing', ['drop', undefined], 1],
  ['a drop of a lossy line that the service bridged', ['lossy drop', true, 'drop', true], 1],
  ['two drops', ['drop', false, 'drop', 'drop', false, false], 2],
])('after %s it acts as often as it must', (_name, events, times) => {
  const act = vi.fn();
  const tracker = createDropTracker(act);
  for (const event of events) {
    if (event === 'drop' || event === 'lossy drop') tracker.alCaer(event !== 'drop');
    else tracker.alConectar(event as boolean | undefined);
  }
  expect(act).toHaveBeenCalledTimes(times);
});

describe('after a break', () => {
  const said = new Map<string, () => void>();
  const chat = { id: 'ana_bea', user_id: 'bea', username: 'bea' };
  const group = { id: 'g1', name: 'Equipo' } as GroupRow;
  const idle = { ...syncService.getState(), isSyncing: false, hasBroughtNews: false };
  let page: Awaited<ReturnType<typeof render>>;

  beforeEach(async () => {
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
      said.set(event, listener as () => void);
    });
    vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();
    vi.spyOn(useMessagesStore.getState(), 'loadMessages').mockResolvedValue();
    vi.spyOn(useMessagesStore.getState(), 'markConversationAsRead').mockResolvedValue();
    vi.spyOn(syncService, 'sync').mockResolvedValue(true);
    vi.spyOn(syncService, 'getState').mockReturnValue(idle);
    vi.spyOn(groupsService, 'fetchUserGroups').mockResolvedValue([]);
    vi.spyOn(GroupsStore.getState(), 'loadGroups').mockImplementation(async () =>
      GroupsStore.setState({ groups: [group] }),
    );
    markStartupDone();
    page = await render(
      createElement(() => {
        useSyncAlReconectar(true);
        return null;
      }),
    );
  });

  afterEach(async () => {
    await page.unmount();
    clearStartupDone();
    GroupsStore.setState({ groups: [] });
    useMessagesStore.setState({ currentConversation: null, messages: [] });
  });

  async function comeBack(waitMs = 5000) {
    said.get('disconnect')?.();
    said.get('connect')?.();
    await vi.advanceTimersByTimeAsync(waitMs);
  }
  const withNews = () =>
    vi.mocked(syncService.getState).mockReturnValue({ ...idle, hasBroughtNews: true });

  it('waits for a running synchronisation, and redraws the list only for news', async () => {
    vi.mocked(syncService.getState).mockReturnValue({ ...idle, isSyncing: true });
    await comeBack();
    expect(syncService.sync).not.toHaveBeenCalled();
    vi.mocked(syncService.getState).mockReturnValue(idle);
    await vi.advanceTimersByTimeAsync(5000);
    expect(syncService.sync).toHaveBeenCalledOnce();
    expect(useMessagesStore.getState().loadConversations).not.toHaveBeenCalled();
    expect(groupsService.fetchUserGroups).not.toHaveBeenCalled();
    withNews();
    await comeBack();
    expect(useMessagesStore.getState().loadConversations).toHaveBeenCalled();
  });

  it('takes what was taken back meanwhile out of the notices, too', async () => {
    const withdraw = vi.spyOn(useMessagesStore.getState(), 'withdrawFromNotices');
    withdraw.mockResolvedValue();
    const state = { ...idle, hasBroughtNews: true, deletedMessages: ['m1'] };
    vi.mocked(syncService.getState).mockReturnValue(state);
    await comeBack();
    expect(withdraw).toHaveBeenCalledExactlyOnceWith(['m1']);
  });

  it('is done now and then where plain requests may lose a message without a trace', async () => {
    vi.spyOn(messagingSocketService, 'isConnected').mockReturnValue(true);
    const isByRequests = vi.spyOn(messagingSocketService, 'isByRequests').mockReturnValue(true);
    await vi.advanceTimersByTimeAsync(300_000);
    expect(syncService.sync).toHaveBeenCalledTimes(2);
    isByRequests.mockReturnValue(false);
    await vi.advanceTimersByTimeAsync(300_000);
    expect(syncService.sync).toHaveBeenCalledTimes(2);
  });

  it('leaves the first synchronisation to the start', async () => {
    clearStartupDone();
    await comeBack();
    expect(syncService.sync).not.toHaveBeenCalled();
    markStartupDone();
    await vi.advanceTimersByTimeAsync(5000);
    expect(syncService.sync).toHaveBeenCalledOnce();
  });

  it('lists a group that was made meanwhile, although the service refuses to tell at first', async () => {
    withNews();
    vi.mocked(groupsService.fetchUserGroups).mockRejectedValueOnce(new Error('busy'));
    await comeBack();
    expect(GroupsStore.getState().groups).toEqual([]);
    vi.mocked(syncService.getState).mockReturnValue(idle);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(GroupsStore.getState().groups).toEqual([group]);
    expect(useMessagesStore.getState().loadConversations).toHaveBeenCalledTimes(2);
  });

  it.each([
    ['who looks at it', true, 1],
    ['nobody', false, 0],
  ])('shows news in the open chat, read by %s', async (_who, isActive, times) => {
    vi.spyOn(document, 'hasFocus').mockReturnValue(isActive);
    useMessagesStore.setState({ currentConversation: chat });
    const { loadMessages, markConversationAsRead } = useMessagesStore.getState();
    vi.mocked(loadMessages).mockImplementation(async () => {
      const news = { id: 'm1', conversation_id: chat.id, is_local: 0, read: 0 } as MessageRow;
      useMessagesStore.setState({ messages: [news] });
    });
    withNews();
    await comeBack();
    expect(loadMessages).toHaveBeenCalledExactlyOnceWith(chat.id, false);
    expect(markConversationAsRead).toHaveBeenCalledTimes(times);
  });

  it('is also there for who misses something without one', async () => {
    for (let times = 0; times < 3; times += 1) synchroniseSoon();
    await vi.advanceTimersByTimeAsync(5000);
    expect(syncService.sync).toHaveBeenCalledOnce();
  });

  it('asks a service in trouble or for a full disk no more often for who misses much', async () => {
    vi.mocked(syncService.sync).mockResolvedValue(false);
    for (let second = 0; second < 25; second += 1) {
      synchroniseSoon();
      await vi.advanceTimersByTimeAsync(1000);
    }
    expect(syncService.sync).toHaveBeenCalledOnce();
    await comeBack();
    expect(syncService.sync).toHaveBeenCalledTimes(2);

    // What is missed while one runs is not in its answer.
    vi.mocked(syncService.sync).mockImplementationOnce(async () => {
      synchroniseSoon();
      return true;
    });
    await vi.advanceTimersByTimeAsync(30_000);
    expect(syncService.sync).toHaveBeenCalledTimes(4);
  });
});
