import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { MeetingErrorCodes, type MeetingRecord } from '../../core/meetings';
import { isAllowedStart, MeetingsStore } from '../store';
import { useStartRefusal } from '../useStartRefusal';

/** Gives a meeting another time, and tells when that can't be. */
export function useRescheduling(showError: (text: string) => void) {
  const { t } = useTranslation();
  const refusalOf = useStartRefusal();
  return useCallback(
    async (meeting: MeetingRecord, startsAt: number, endsAt: number) => {
      if (!isAllowedStart(startsAt, meeting.startsAt)) return showError(refusalOf(startsAt));
      const { rescheduleMeeting } = MeetingsStore.getState();
      if (await rescheduleMeeting(meeting.id, startsAt, endsAt)) return;
      const isGone = MeetingsStore.getState().error === MeetingErrorCodes.NOT_FOUND;
      showError(t(isGone ? 'meetings.errors.meetingGone' : 'meetings.errors.rescheduleFailed'));
    },
    [t, refusalOf, showError],
  );
}
