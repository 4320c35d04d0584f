import { CalendarX } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../core/meetings';
import { Button, classNames, EmptyState } from '../../core/ui';
import { formatLongDate } from '../dates';
import { MeetingListRow } from './MeetingListRow';
import { countPastMeetings, groupByDay, visibleListMeetings } from './meetingListDays';
import './MeetingListView.css';

interface MeetingListViewProps {
  meetings: MeetingRecord[];
  now: number;
  onOpen(meeting: MeetingRecord): void;
  onJoin(meeting: MeetingRecord): void;
}

/** The meetings to come, day by day. */
export function MeetingListView({ meetings, now, onOpen, onJoin }: MeetingListViewProps) {
  const { t, i18n } = useTranslation();
  const [showsPast, setShowsPast] = useState(false);
  const pastCount = countPastMeetings(meetings, now);
  const days = groupByDay(visibleListMeetings(meetings, now, showsPast));
  const isEmpty = days.length === 0;
  const list = useRef<HTMLDivElement>(null);
  const firstDay = days[0]?.date;
  // Another first day is read from its beginning.
  useLayoutEffect(() => {
    if (list.current && firstDay !== undefined) list.current.scrollTop = 0;
  }, [firstDay]);
  return (
    <div ref={list} className={classNames('meeting-list', isEmpty && 'meeting-list-empty')}>
      {isEmpty && (
        <EmptyState icon={<CalendarX size={28} />}>
          {t(pastCount > 0 ? 'meetings.list.onlyPast' : 'meetings.list.empty')}
        </EmptyState>
      )}
      {pastCount > 0 && (
        <Button variant="link" size="sm" onClick={() => setShowsPast(!showsPast)}>
          {showsPast
            ? t('meetings.list.hidePast')
            : t('meetings.list.showPast', { count: pastCount })}
        </Button>
      )}
      {days.map(({ date, meetings: ofDay }) => (
        <section key={date}>
          <h2>{formatLongDate(date, i18n.language)}</h2>
          <ul>
            {ofDay.map((meeting) => (
              <li key={meeting.id}>
                <MeetingListRow
                  meeting={meeting}
                  now={now}
                  locale={i18n.language}
                  onOpen={onOpen}
                  onJoin={onJoin}
                />
              </li>
            ))}
          </ul>
        </section>
      ))}
    </div>
  );
}
