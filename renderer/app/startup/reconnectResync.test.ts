import { createElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { syncService, useMessagesStore } from '../../conversations';
import { messagingSocketService } from '../../core/sockets';
import { render } from '../../core/testing';
import { createDropTracker, useSyncAlReconectar } from './reconnectResync';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each([
  ['the first connection', [undefined], 1],
  ['a drop that the service bridged', ['drop', true], 0],
  ['a drop', ['drop', false], 1],
  ['a drop, when nobody knows whether something is missing', ['drop', undefined], 1],
  ['two drops', ['drop', false, 'drop', 'drop', false, false], 2],
])('after %s it acts as often as it must', (_name, events, times) => {
  const act = vi.fn();
  const tracker = createDropTracker(act);
  for (const event of events) {
    if (event === 'drop') tracker.alCaer();
    else tracker.alConectar(event as boolean | undefined);
  }
  expect(act).toHaveBeenCalledTimes(times);
});

it('fetches what was missed after a running synchronisation, and redraws the list only for news', async () => {
  vi.useFakeTimers();
  const heard = new Map<string, () => void>();
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    heard.set(event, listener as () => void);
  });
  const load = vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();
  const sync = vi.spyOn(syncService, 'sync').mockResolvedValue(true);
  const running = { ...syncService.getState(), isSyncing: true };
  const state = vi.spyOn(syncService, 'getState').mockReturnValue(running);
  const window = await render(
    createElement(() => {
      useSyncAlReconectar(true);
      return null;
    }),
  );
  heard.get('disconnect')?.();
  heard.get('connect')?.();
  await vi.advanceTimersByTimeAsync(5000);
  expect(sync).not.toHaveBeenCalled();
  state.mockReturnValue({ ...running, isSyncing: false });
  await vi.advanceTimersByTimeAsync(5000);
  expect(sync).toHaveBeenCalledOnce();
  expect(load).not.toHaveBeenCalled();

  state.mockReturnValue({ ...running, isSyncing: false, hasBroughtNews: true });
  heard.get('disconnect')?.();
  heard.get('connect')?.();
  await vi.advanceTimersByTimeAsync(5000);
  expect(load).toHaveBeenCalledOnce();
  await window.unmount();
});
