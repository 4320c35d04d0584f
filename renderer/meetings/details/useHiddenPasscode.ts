import { useEffect, useState } from 'react';
import type { MeetingRecord } from '../../core/meetings';
import { serviceNow } from '../../core/times';
import { MeetingsService } from '../../store';

/** Whether the meeting asks for a passcode that only another device knows. */
export function useHiddenPasscode(meeting: MeetingRecord): boolean | undefined {
  const { joinCode, passcode, endsAt, status } = meeting;
  const [asksPasscode, setAsksPasscode] = useState<boolean>();
  const isCancelled = status === 'cancelled';

  useEffect(() => {
    setAsksPasscode(undefined);
    if (!joinCode || passcode || isCancelled || serviceNow() > endsAt) return;
    let isLatest = true;
    MeetingsService.getInstance()
      .getPublicInfo(joinCode)
      .then(({ data }) => {
        if (isLatest && data) setAsksPasscode(data.requiresPasscode);
      })
      .catch(() => {
        // Only a hint is missing then.
      });
    return () => {
      isLatest = false;
    };
  }, [joinCode, passcode, endsAt, isCancelled]);

  return asksPasscode;
}
