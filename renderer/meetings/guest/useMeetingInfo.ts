import { useCallback, useEffect, useRef, useState } from 'react';
import { fetchPublicMeeting, type GuestMeetingInfo } from './api';

interface MeetingInfo {
  loading: boolean;
  meeting?: GuestMeetingInfo;
  /** Why the last reading failed; a later one that succeeds takes it away. */
  error?: string;
}

/** What anybody may know who has the code. */
export function useMeetingInfo(joinCode: string) {
  const [info, setInfo] = useState<MeetingInfo>({ loading: true });
  const reads = useRef(0);

  const read = useCallback(
    async (failureCounts: boolean) => {
      reads.current += 1;
      const number = reads.current;
      const { data: meeting, error = 'NOT_FOUND' } = await fetchPublicMeeting(joinCode);
      if (number !== reads.current) return;
      if (meeting) setInfo({ loading: false, meeting });
      else if (failureCounts) setInfo((before) => ({ ...before, loading: false, error }));
    },
    [joinCode],
  );

  useEffect(() => {
    void read(true);
    return () => {
      reads.current += 1;
    };
  }, [read]);

  return {
    ...info,
    /** After a loss: the link may be worth nothing any more. */
    readAgain: () => read(true),
    /** For what has changed in a meeting that surely is there. */
    refresh: () => read(false),
  };
}
