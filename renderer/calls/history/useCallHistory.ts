import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import {
  addListeners,
  type CallEvents,
  callSocketService,
  type MessagingEvents,
  messagingSocketService,
} from '../../core/sockets';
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

  const load = async (index: number, known: string[], { isQuiet = false } = {}) => {
    latestRequest.current += 1;
    const request = latestRequest.current;
    if (!isQuiet) setState('loading');
    const answer = await fetchCallHistory({ ...historyFilters[filter], cursor: known[index] });
    if (request !== latestRequest.current || (isQuiet && answer.failed)) return;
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
  // Whoever goes to the list once more, from the list itself, wants to see what is new.
  const { key: visit } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another filter has other calls
  useEffect(() => {
    begin();
    return () => {
      latestRequest.current += 1;
    };
  }, [filter, visit]);

  /** New calls stand on the first page. */
  const renew = useEffectEvent(() => {
    if (page === 0 && state !== 'loading') void load(0, [''], { isQuiet: true });
  });
  useEffect(() => {
    const listener = () => renew();
    const stopListening = addListeners<CallEvents>(callSocketService, {
      incoming_call: listener,
      incoming_call_direct: listener,
      incoming_video_call: listener,
      call_rejected: listener,
      call_ended: listener,
      video_call_ended: listener,
      connect: listener,
    });
    const stopListeningToGroups = addListeners<MessagingEvents>(messagingSocketService, {
      group_call_started: listener,
      group_call_ended: listener,
    });
    return () => {
      stopListening();
      stopListeningToGroups();
    };
  }, []);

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
