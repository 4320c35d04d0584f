import { useCallback, useEffect, useRef, useState } from 'react';
import { fetchPublicMeeting, type GuestMeetingInfo, isOutOfReach } from './api';

/** Between the questions, as long as the service doesn't answer. */
const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;

interface MeetingInfo {
  loading: boolean;
  meeting?: GuestMeetingInfo;
  /** Of the last reading; a later one that succeeds takes it away. */
  failure?: 'unreachable' | 'gone';
}

/** What anybody may know who has the code. */
export function useMeetingInfo(joinCode: string) {
  const [info, setInfo] = useState<MeetingInfo>({ loading: true });
  const reads = useRef(0);

  const read = useCallback(
    async (failureCounts: boolean) => {
      reads.current += 1;
      const number = reads.current;
      const answer = await fetchPublicMeeting(joinCode);
      if (number !== reads.current) return;
      if (answer.data) setInfo({ loading: false, meeting: answer.data });
      else if (failureCounts) {
        const failure = isOutOfReach(answer) ? 'unreachable' : 'gone';
        setInfo((before) => ({ ...before, loading: false, failure }));
      }
    },
    [joinCode],
  );

  useEffect(() => {
    void read(true);
    return () => {
      reads.current += 1;
    };
  }, [read]);

  /** Of one loss after the other. */
  const losses = useRef(0);
  useEffect(() => {
    if (info.failure !== 'unreachable') {
      losses.current = 0;
      return;
    }
    const pauseMs = Math.min(FIRST_PAUSE_MS * 2 ** losses.current, LONGEST_PAUSE_MS);
    losses.current += 1;
    const timer = setTimeout(() => void read(true), pauseMs);
    return () => clearTimeout(timer);
  }, [info, read]);

  return {
    ...info,
    /** After a loss: the link may be worth nothing any more. */
    readAgain: () => read(true),
    /** For what has changed in a meeting that surely is there. */
    refresh: () => read(false),
  };
}
