import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type CallHistoryEntry, type CallHistoryQuery, fetchCallHistory } from './callHistoryApi';

export type HistoryFilter = 'all' | 'missed' | 'audio' | 'video';

export const historyFilters: Record<HistoryFilter, Pick<CallHistoryQuery, 'status' | 'type'>> = {
  all: {},
  missed: { status: 'missed' },
  audio: { type: 'audio' },
  video: { type: 'video' },
};

/** One page of the person's calls at a time, and the way to the others. */
export function useCallHistory() {
  const [filter, setFilter] = useState<HistoryFilter>('all');
  const [calls, setCalls] = useState<CallHistoryEntry[]>([]);
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  const [page, setPage] = useState(0);
  /** With which each page that is known begins. */
  const [cursors, setCursors] = useState(['']);
  const latestRequest = useRef(0);

  const load = async (index: number, known: string[]) => {
    latestRequest.current += 1;
    const request = latestRequest.current;
    setState('loading');
    const answer = await fetchCallHistory({ ...historyFilters[filter], cursor: known[index] });
    if (request !== latestRequest.current) return;
    setState(answer.failed ? 'failed' : 'loaded');
    if (answer.failed) return;
    setCalls(answer.calls);
    setPage(index);
    const next = answer.next_cursor ? [answer.next_cursor] : [];
    setCursors([...known.slice(0, index + 1), ...next]);
  };

  const begin = useEffectEvent(() => {
    // The pages of one filter begin elsewhere than those of another.
    const none = [''];
    setPage(0);
    setCursors(none);
    void load(0, none);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another filter has other calls
  useEffect(() => {
    begin();
    return () => {
      latestRequest.current += 1;
    };
  }, [filter]);

  const isLoading = state === 'loading';
  const pageAt = (index: number) =>
    !isLoading && cursors[index] !== undefined ? () => void load(index, cursors) : undefined;
  return {
    filter,
    setFilter,
    calls,
    page,
    isLoading,
    hasFailed: state === 'failed',
    retry: () => void load(page, cursors),
    /** Undefined where there is no such page, and while one is on its way. */
    showPrevious: pageAt(page - 1),
    showNext: pageAt(page + 1),
  };
}
