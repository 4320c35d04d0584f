import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { MeetingRecord } from '../../core/meetings';
import { AuthStore } from '../../core/session';
import { serviceNow } from '../../core/times';
import { Spinner } from '../../core/ui';
import { startOfDay } from '../dates';
import { JoinByCodeDialog } from '../joining';
import { isWithinScheduleWindow, MeetingsStore } from '../store';
import { useErrorNotice } from '../useErrorNotice';
import { useStartRefusal } from '../useStartRefusal';
import { CalendarDayHeader } from './CalendarDayHeader';
import { CalendarHeader } from './CalendarHeader';
import { MeetingTimeGrid } from './grid';
import { MeetingListView } from './MeetingListView';
import { countOfDay, meetingsTouching, shownDays } from './shownDays';
import { useLoadedDays } from './useLoadedDays';
import { useMeetNow } from './useMeetNow';
import { useNowClock } from './useNowClock';
import { useRescheduling } from './useRescheduling';
import { useTodayKept } from './useTodayKept';
import './MeetingsScreen.css';

/** The person's meetings as a calendar, and the ways into one. */
export function MeetingsScreen() {
  const navigate = useNavigate();
  const meetings = MeetingsStore((state) => state.meetings);
  const selectedDate = MeetingsStore((state) => state.selectedDate);
  const view = MeetingsStore((state) => state.view);
  const myId = AuthStore((state) => state.user?.id);
  const now = useNowClock();
  useTodayKept(now.todayStart);
  const showError = useErrorNotice();
  const { meetNow, isStarting } = useMeetNow(showError);
  const [isJoining, setIsJoining] = useState(false);
  useLoadErrors(showError);

  // biome-ignore lint/correctness/useExhaustiveDependencies: in another time zone they begin at other times.
  const days = useMemo(() => shownDays(view, selectedDate), [view, selectedDate, now.todayStart]);
  const [first = 0, last = first] = [days[0], days.at(-1)];
  const touching = useMemo(() => meetingsTouching(meetings, first, last), [meetings, first, last]);
  const counts = useMemo(() => days.map((day) => countOfDay(touching, day)), [days, touching]);
  const isLoaded = useLoadedDays(view, first, last);
  const [newestId] = useState(MeetingsStore.getState().newestId);
  useEffect(() => MeetingsStore.setState({ newestId: null }), []);

  const open = useCallback((meeting: MeetingRecord) => navigate(pathOf(meeting)), [navigate]);
  const join = useCallback(
    (meeting: MeetingRecord) => navigate(`${pathOf(meeting)}/prejoin`),
    [navigate],
  );
  const reschedule = useRescheduling(showError);
  const refusalOf = useStartRefusal();
  const createAt = (startsAt: number, endsAt: number) => {
    if (!isWithinScheduleWindow(startsAt)) return showError(refusalOf(startsAt));
    navigate('/meetings/new', { state: { startsAt, endsAt } });
  };
  const [nowRequests, setNowRequests] = useState(0);
  const showToday = () => {
    MeetingsStore.getState().setSelectedDate(startOfDay(serviceNow()));
    setNowRequests(nowRequests + 1);
  };
  const openDay = (day: number) => {
    MeetingsStore.getState().setSelectedDate(day);
    MeetingsStore.getState().setView('day');
  };

  return (
    <div className="meetings-screen">
      <CalendarHeader
        days={days}
        isStarting={isStarting}
        onToday={showToday}
        onJoinByCode={() => setIsJoining(true)}
        onMeetNow={meetNow}
        onNew={() => navigate('/meetings/new')}
      />
      <CalendarDayHeader
        days={days}
        todayStart={now.todayStart}
        selectedDate={startOfDay(selectedDate)}
        countsByDay={counts}
        onSelectDay={openDay}
      />
      {!isLoaded && meetings.length === 0 ? (
        <Spinner size={96} className="meetings-loading" />
      ) : view === 'list' ? (
        <MeetingListView meetings={meetings} now={now.timestamp} onOpen={open} onJoin={join} />
      ) : (
        <MeetingTimeGrid
          days={days}
          now={now}
          meetings={touching}
          isLoaded={isLoaded}
          nowRequests={nowRequests}
          newestId={newestId}
          currentUserId={myId}
          onOpen={open}
          onJoin={join}
          onReschedule={reschedule}
          onCreateAt={createAt}
        />
      )}
      {isJoining && <JoinByCodeDialog onClose={() => setIsJoining(false)} />}
    </div>
  );
}

/** Other failures are told by the screens that caused them. */
function useLoadErrors(show: (text: string) => void): void {
  const { t } = useTranslation();
  const error = MeetingsStore((state) => state.error);
  const tell = useEffectEvent((code: string | null) => {
    if (code !== 'LOAD_STALE' && code !== 'LOAD_FAILED') return;
    show(t(code === 'LOAD_STALE' ? 'meetings.errors.loadStale' : 'meetings.errors.loadFailed'));
    MeetingsStore.getState().clearError();
  });
  useEffect(() => tell(error), [error]);
}

function pathOf({ id }: MeetingRecord): string {
  return `/meetings/${encodeURIComponent(id)}`;
}
