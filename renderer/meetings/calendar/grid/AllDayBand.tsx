import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../../core/meetings';
import { classNames } from '../../../core/ui';
import './AllDayBand.css';

/** More of them on one day wait behind a button. */
const ALL_DAY_VISIBLE_MAX = 3;

interface AllDayBandProps {
  days: number[];
  /** Each of them lasts one whole day. */
  meetings: MeetingRecord[];
  onOpen(meeting: MeetingRecord): void;
}

export function AllDayBand({ days, meetings, onOpen }: AllDayBandProps) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  return (
    <div className="all-day-band calendar-columns">
      <span>{t('meetings.agenda.allDay')}</span>
      {days.map((day) => {
        const all = allDayMeetingsOn(meetings, day);
        const shown = isExpanded ? all : all.slice(0, ALL_DAY_VISIBLE_MAX);
        const count = all.length - shown.length;
        return (
          <div key={day}>
            {shown.map((meeting) => (
              <button
                key={meeting.id}
                type="button"
                dir="auto"
                title={meeting.title}
                className={classNames(
                  'all-day-meeting',
                  meeting.status === 'cancelled' && 'all-day-cancelled',
                )}
                onClick={() => onOpen(meeting)}
              >
                {meeting.title}
              </button>
            ))}
            {count > 0 && (
              <button type="button" className="all-day-more" onClick={() => setIsExpanded(true)}>
                {t('meetings.agenda.allDayMore', { count })}
              </button>
            )}
          </div>
        );
      })}
    </div>
  );
}

function allDayMeetingsOn(meetings: MeetingRecord[], day: number): MeetingRecord[] {
  return meetings.filter(({ startsAt }) => startsAt === day);
}
