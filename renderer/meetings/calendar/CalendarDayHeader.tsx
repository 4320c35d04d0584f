import { useTranslation } from 'react-i18next';
import { classNames } from '../../core/ui';
import { weekdayShort } from './months';
import './CalendarDayHeader.css';

interface CalendarDayHeaderProps {
  days: number[];
  todayStart: number;
  /** Its beginning. */
  selectedDate: number;
  /** Of meetings, for each day. */
  countsByDay: number[];
  onSelectDay(day: number): void;
}

export function CalendarDayHeader(props: CalendarDayHeaderProps) {
  const { days, todayStart, selectedDate, countsByDay, onSelectDay } = props;
  const { t, i18n } = useTranslation();
  return (
    <div className="calendar-days calendar-columns">
      <span />
      {days.map((day, index) => {
        const count = countsByDay[index] ?? 0;
        const isSelected = days.length > 1 && day === selectedDate;
        return (
          <button
            key={day}
            type="button"
            className={classNames('calendar-day', isSelected && 'calendar-day-selected')}
            aria-current={day === todayStart ? 'date' : undefined}
            onClick={() => onSelectDay(day)}
          >
            <span className="calendar-day-name">{weekdayShort(day, i18n.language)}</span>
            <strong>{new Date(day).getDate()}</strong>
            {count > 0 && (
              <span className="calendar-day-count">{t('meetings.dayCount', { count })}</span>
            )}
          </button>
        );
      })}
    </div>
  );
}
