import { useTranslation } from 'react-i18next';
import { formatTimeRange } from '../../dates';
import { drawnTimes } from './draggedTimes';
import { MINUTE_HEIGHT_PX } from './gridSizes';
import type { MinuteRange } from './minutes';

interface CalendarDraftBlockProps {
  range: MinuteRange;
  day: number;
  dayIndex: number;
  dayCount: number;
}

/** A new meeting while it is drawn. */
export function CalendarDraftBlock({ range, day, dayIndex, dayCount }: CalendarDraftBlockProps) {
  const { t, i18n } = useTranslation();
  const { startsAt, endsAt } = drawnTimes(day, range);
  return (
    <div
      className="calendar-draft"
      style={{
        left: `${(dayIndex * 100) / dayCount}%`,
        width: `calc(${100 / dayCount}% - 4px)`,
        top: range.startMinute * MINUTE_HEIGHT_PX,
        height: range.durationMinutes * MINUTE_HEIGHT_PX,
      }}
    >
      <strong>{t('meetings.actions.new')}</strong>
      <span>{formatTimeRange(startsAt, endsAt, i18n.language)}</span>
    </div>
  );
}
