import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { MEETING_MAX_DAYS_AHEAD } from '../../core/constants';
import { MeetingErrorCodes, type MeetingRecord } from '../../core/meetings';
import { startOfDay } from '../dates';
import { isAllowedStart, MeetingsStore } from '../store';

/** Why a meeting may not start then. */
export function useStartRefusal() {
  const { t } = useTranslation();
  return useCallback(
    (startsAt: number) =>
      startsAt < startOfDay(Date.now())
        ? t('meetings.errors.inThePast')
        : t('meetings.errors.tooFarAhead', { days: MEETING_MAX_DAYS_AHEAD }),
    [t],
  );
}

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
