import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { MeetingRecord } from '../../core/meetings';
import { useIsShown } from '../../core/ui';
import { MeetingSource, useLatest } from '../../rooms';
import { type MeetingRoomEntry, openMeetingWindow, showRunningMeeting } from '../room';
import { isMeetingOver } from '../store';
import { joinErrorText } from './joinErrorText';
import type { MeetingEntry } from './useTrialJoin';

/** What the person has chosen before the press. */
type Choices = Pick<MeetingRoomEntry, 'spokenLanguage' | 'voiceGender'>;
type Switches = Pick<MeetingRoomEntry, 'micEnabled' | 'cameraEnabled'>;

/** Joins a meeting and opens its window; without one the room takes the main window. */
export function useMeetingEntrance(
  meeting: MeetingRecord,
  entry: Partial<MeetingEntry>,
  { micEnabled, cameraEnabled }: Switches,
) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isShown = useIsShown();
  // They can be turned while the service is being asked, and nobody may be heard who is muted.
  const switches = useLatest<Switches>({ micEnabled, cameraEnabled });
  const isUnderWay = useRef(false);
  const [isJoining, setIsJoining] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function enter(choices: Choices): Promise<void> {
    if (isUnderWay.current) return;
    if (meeting.status === 'cancelled') return setError(t('meetings.errors.cancelled'));
    if (isMeetingOver(meeting)) return setError(t('meetings.errors.expired'));
    isUnderWay.current = true;
    setIsJoining(true);
    setError(null);
    try {
      await joinAndOpen(choices);
    } catch (failure) {
      setError(joinErrorText((failure as Error).message, t));
    } finally {
      isUnderWay.current = false;
      setIsJoining(false);
    }
  }

  async function joinAndOpen(choices: Choices): Promise<void> {
    if (await showRunningMeeting()) return navigate('/meetings');
    const { spokenLanguage } = choices;
    const session = await MeetingSource({
      meetingId: meeting.id,
      joinCode: entry.joinCode ?? meeting.joinCode,
      title: meeting.title,
      spokenLanguage,
      listenLanguage: spokenLanguage,
      passcode: entry.passcode,
      inviteToken: entry.inviteToken,
    }).join();
    // Who has gone elsewhere meanwhile, or signed out, is not taken into a meeting any more.
    if (!isShown()) return;
    const room: MeetingRoomEntry = {
      ...choices,
      ...switches.current,
      session,
      listenLanguage: spokenLanguage,
    };
    const isOpened = await openMeetingWindow({ meetingId: meeting.id, ...room });
    if (!isShown()) return;
    if (isOpened) navigate('/meetings');
    else navigate(`/meetings/${encodeURIComponent(meeting.id)}/room`, { state: room });
  }

  return { enter, isJoining, error };
}
