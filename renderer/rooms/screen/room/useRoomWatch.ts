import i18next from 'i18next';
import { useEffect } from 'react';
import { showErrorNotice } from '../../../core/notices';
import { useLatest, useTimeLimitWarning, watchMeetingEnd } from '../../session';
import type { RoomViewProps } from './roomViewProps';

/** A meeting that ends takes the person out of its room; without translation it says so before. */
export function useRoomWatch({ meetingId, onLeave }: RoomViewProps): void {
  const leave = useLatest(onLeave);
  useEffect(
    () =>
      watchMeetingEnd(meetingId, (isTimeUp) => {
        if (isTimeUp) showErrorNotice(i18next.t('meetings.timeLimit.endedBody'));
        leave.current();
      }),
    [meetingId, leave],
  );
  useTimeLimitWarning(meetingId, ({ segundosRestantes }) => {
    const minutes = Math.max(1, Math.round(segundosRestantes / 60));
    showErrorNotice(i18next.t('meetings.timeLimit.warningBody', { minutes }));
  });
}
