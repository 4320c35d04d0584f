import { CalendarX } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../core/meetings';
import { Button, EmptyState } from '../../core/ui';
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
  const pastSwitch = pastCount > 0 && (
    <Button variant="link" size="sm" onClick={() => setShowsPast(!showsPast)}>
      {showsPast ? t('meetings.list.hidePast') : t('meetings.list.showPast', { count: pastCount })}
    </Button>
  );
  if (days.length === 0) {
    return (
      <div className="meeting-list meeting-list-empty">
        <EmptyState icon={<CalendarX size={28} />}>
          {t(pastCount > 0 ? 'meetings.list.onlyPast' : 'meetings.list.empty')}
        </EmptyState>
        {pastSwitch}
      </div>
    );
  }
  return (
    // Another first day is read from its beginning.
    <div key={days[0]?.date} className="meeting-list">
      {pastSwitch}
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
