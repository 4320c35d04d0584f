import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderHook } from '../../../core/testing';
import type { RoomViewProps } from './roomViewProps';
import { useListenLanguage } from './useListenLanguage';

afterEach(() => void vi.useRealTimers());

it('asks once more as the screen does by then: a guest may have a new pass', async () => {
  vi.useFakeTimers();
  const propsWith = (isTaken?: boolean) =>
    ({
      session: {},
      listenLanguage: 'es',
      onListenLanguageChange: async () => isTaken,
    }) as unknown as RoomViewProps;
  const { shown, rerender, unmount } = await renderHook(useListenLanguage, propsWith());
  await act(async () => void shown.current.change('fr'));
  expect([shown.current.wanted, shown.current.language]).toEqual(['fr', 'es']);
  await rerender(propsWith(true));
  await act(() => vi.advanceTimersByTimeAsync(3000));
  expect([shown.current.wanted, shown.current.language]).toEqual([null, 'fr']);
  await unmount();
});
