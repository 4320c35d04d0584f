import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { MeetingErrorCodes } from '../../core/meetings';
import { showErrorNotice } from '../../core/notices';
import { watchAccount } from '../../store';
import { isAllowedStart, isWithinScheduleWindow, MeetingsStore } from '../store';
import { useStartRefusal } from '../useStartRefusal';
import { changedFields, type MeetingForm, missingPeople, toMeetingDraft } from './meetingForm';

interface SavingOptions {
  /** Absent for a new meeting. */
  meetingId: string | undefined;
  /** As the form was before anybody changed it. */
  opened: MeetingForm;
  /** The form goes before its screen does when the meeting is found gone. */
  isScreenShown(): boolean;
}

/** Saves what was filled in, once at a time, and opens the meeting that came of it. */
export function useSaving({ meetingId, opened, isScreenShown }: SavingOptions) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const refusalOf = useStartRefusal();
  const isUnderWay = useRef(false);

  async function save(form: MeetingForm): Promise<void> {
    if (isUnderWay.current) return;
    const whole = toMeetingDraft(form);
    const draft = meetingId ? changedFields(opened, form) : whole;
    if (meetingId && Object.keys(draft).length === 0) return leaveFor(pageOf(meetingId));
    if (draft.startsAt !== undefined && !isAllowed(draft.startsAt)) {
      return showErrorNotice(refusalOf(draft.startsAt));
    }
    isUnderWay.current = true;
    const { createMeeting, updateMeeting } = MeetingsStore.getState();
    const isSameAccount = watchAccount();
    const saved = await (meetingId ? updateMeeting(meetingId, draft) : createMeeting(whole));
    isUnderWay.current = false;
    if (!isSameAccount()) return;
    const { error } = MeetingsStore.getState();
    if (!saved) return tellFailure(error);
    const isRefused = error === MeetingErrorCodes.INVITE_NOT_ALLOWED;
    const hasFailed = isRefused || error === MeetingErrorCodes.NOT_INVITED;
    const count = missingPeople(draft, saved, hasFailed).length;
    if (count > 0) {
      showErrorNotice(
        isRefused ? t('bloqueos.inviteNotAllowed') : t('meetings.errors.someNotInvited', { count }),
      );
    }
    leaveFor(pageOf(saved.id));
  }

  function isAllowed(startsAt: number): boolean {
    const meeting = meetingId && MeetingsStore.getState().getMeetingById(meetingId);
    return meeting ? isAllowedStart(startsAt, meeting.startsAt) : isWithinScheduleWindow(startsAt);
  }

  function tellFailure(error: string | null): void {
    if (error === MeetingErrorCodes.NOT_FOUND) {
      showErrorNotice(t('meetings.errors.meetingGone'));
      leaveFor('/meetings');
      return;
    }
    const otherwise = t(
      meetingId ? 'meetings.errors.updateFailed' : 'meetings.errors.createFailed',
    );
    const texts: Record<string, string> = {
      [MeetingErrorCodes.ONLY_INVITED]: t('meetings.errors.onlyInvited'),
      [MeetingErrorCodes.NO_ACCOUNT]: t('meetings.errors.noAccount'),
      [MeetingErrorCodes.NOT_CREATED]: t('meetings.errors.rejected'),
      [MeetingErrorCodes.NOT_UPDATED]: t('meetings.errors.rejected'),
    };
    showErrorNotice(texts[error ?? ''] ?? otherwise);
  }

  /** Who has gone elsewhere meanwhile stays there. */
  function leaveFor(path: string): void {
    if (isScreenShown()) navigate(path, { replace: true });
  }

  return save;
}

function pageOf(meetingId: string): string {
  return `/meetings/${encodeURIComponent(meetingId)}`;
}
