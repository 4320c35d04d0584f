import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { MeetingJoin } from '../../core/meetings';
import { useProfileLanguageOr } from '../../core/session';
import { useIsShown } from '../../core/ui';
import { buildRoomSession, type RoomSession } from '../../rooms';
import type { MeetingRoomEntry } from '../room';
import { MeetingsStore } from '../store';

/** Begins a meeting at once and leads into its room. */
export function useMeetNow(onFailure: (text: string) => void) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const language = useProfileLanguageOr('es');
  const isShown = useIsShown();
  const isUnderWay = useRef(false);
  const [isStarting, setIsStarting] = useState(false);

  async function meetNow(): Promise<void> {
    if (isUnderWay.current) return;
    isUnderWay.current = true;
    setIsStarting(true);
    const languages = { spokenLanguage: language, listenLanguage: language };
    const title = t('meetings.actions.meetNowTitle');
    const started = await MeetingsStore.getState().createInstantMeeting(title, languages);
    isUnderWay.current = false;
    // Who has gone elsewhere finds the meeting in the list.
    if (!isShown()) return;
    setIsStarting(false);
    if (!started) return onFailure(t('meetings.errors.createFailed'));
    const path = `/meetings/${encodeURIComponent(started.meeting.id)}`;
    const session = openRoom(started.join, language);
    if (!session) return navigate(path);
    const state: MeetingRoomEntry = { session, ...languages };
    navigate(`${path}/room`, { state });
  }

  return { meetNow, isStarting };
}

/** Nothing when the service has no room to offer. */
function openRoom(join: MeetingJoin, language: string): RoomSession | undefined {
  try {
    return buildRoomSession(join, language);
  } catch {
    return undefined;
  }
}
