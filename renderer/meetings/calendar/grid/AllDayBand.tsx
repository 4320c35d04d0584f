import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../../core/meetings';
import { classNames } from '../../../core/ui';
import { meetingsTouching } from '../shownDays';
import './AllDayBand.css';

/** More of them on one day wait behind a button. */
const ALL_DAY_VISIBLE_MAX = 3;

interface AllDayBandProps {
  days: number[];
  /** Each of them lasts one whole day. */
  meetings: MeetingRecord[];
  /** Longer than a day: a line each, over the days that they touch. */
  long: MeetingRecord[];
  onOpen(meeting: MeetingRecord): void;
}

export function AllDayBand({ days, meetings, long, onOpen }: AllDayBandProps) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  const shownOf = (all: MeetingRecord[]) => (isExpanded ? all : all.slice(0, ALL_DAY_VISIBLE_MAX));
  const more = (count: number) =>
    count > 0 && (
      <button type="button" className="all-day-more" onClick={() => setIsExpanded(true)}>
        {t('meetings.agenda.allDayMore', { count })}
      </button>
    );
  const shownLong = shownOf(long);
  return (
    <div className="all-day-band calendar-columns">
      <span>{t('meetings.agenda.allDay')}</span>
      {days.map((day) => {
        const all = allDayMeetingsOn(meetings, day);
        const shown = shownOf(all);
        return (
          <div key={day}>
            {shown.map((meeting) => (
              <WholeDay key={meeting.id} meeting={meeting} onOpen={onOpen} />
            ))}
            {more(all.length - shown.length)}
          </div>
        );
      })}
      {shownLong.map((meeting, index) => {
        const touched = days.filter((day) => meetingsTouching([meeting], day, day).length > 0);
        const first = 2 + days.indexOf(touched[0] ?? 0);
        const gridColumn = `${first} / span ${touched.length}`;
        return (
          <div key={meeting.id} style={{ gridRow: 2 + index, gridColumn }}>
            <WholeDay meeting={meeting} onOpen={onOpen} />
          </div>
        );
      })}
      {long.length > shownLong.length && (
        <div style={{ gridRow: 2 + shownLong.length, gridColumn: 2 }}>
          {more(long.length - shownLong.length)}
        </div>
      )}
    </div>
  );
}

function WholeDay({
  meeting,
  onOpen,
}: Pick<AllDayBandProps, 'onOpen'> & { meeting: MeetingRecord }) {
  const isCancelled = meeting.status === 'cancelled';
  return (
    <button
      type="button"
      dir="auto"
      title={meeting.title}
      className={classNames('all-day-meeting', isCancelled && 'all-day-cancelled')}
      onClick={() => onOpen(meeting)}
    >
      {meeting.title}
    </button>
  );
}

function allDayMeetingsOn(meetings: MeetingRecord[], day: number): MeetingRecord[] {
  return meetings.filter(({ startsAt }) => startsAt === day);
}
