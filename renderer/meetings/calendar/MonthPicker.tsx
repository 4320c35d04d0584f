import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../core/meetings';
import { serviceNow } from '../../core/times';
import { classNames, IconButton } from '../../core/ui';
import { startOfDay } from '../dates';
import {
  addMonths,
  formatMonthName,
  formatYear,
  isSameDay,
  isSameMonth,
  monthGrid,
  weekdayInitials,
} from './months';
import './MonthPicker.css';

interface MonthPickerProps {
  /** Any time in it. */
  visibleMonth: number;
  selectedDate: number;
  /** Their days get a dot. */
  meetings: MeetingRecord[];
  onSelectDate(day: number): void;
  onChangeMonth(time: number): void;
}

export function MonthPicker(props: MonthPickerProps) {
  const { visibleMonth, selectedDate, meetings, onSelectDate, onChangeMonth } = props;
  const { t, i18n } = useTranslation();
  const locale = i18n.language;
  const busyDays = useMemo(
    () =>
      new Set(
        meetings
          .filter(({ status }) => status !== 'cancelled')
          .map(({ startsAt }) => startOfDay(startsAt)),
      ),
    [meetings],
  );
  return (
    <div className="month-picker">
      <Stepper
        label={formatYear(visibleMonth, locale)}
        previous={t('meetings.calendar.previousYear')}
        next={t('meetings.calendar.nextYear')}
        onStep={(step) => onChangeMonth(addMonths(visibleMonth, step * 12))}
      />
      <Stepper
        label={formatMonthName(visibleMonth, locale)}
        previous={t('meetings.calendar.previousMonth')}
        next={t('meetings.calendar.nextMonth')}
        onStep={(step) => onChangeMonth(addMonths(visibleMonth, step))}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows only lead from button to button. */}
      <div className="month-days" onKeyDown={moveAmongDays}>
        {weekdayInitials(locale).map((initials, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: always the same seven, some of them alike.
          <span key={index}>{initials}</span>
        ))}
        {monthGrid(visibleMonth).map((day) => (
          <button
            key={day}
            type="button"
            className={classNames(
              'month-day',
              !isSameMonth(day, visibleMonth) && 'month-day-outside',
              busyDays.has(day) && 'month-day-busy',
            )}
            aria-pressed={isSameDay(day, selectedDate)}
            aria-current={isSameDay(day, serviceNow()) ? 'date' : undefined}
            onClick={() => onSelectDate(day)}
          >
            {new Date(day).getDate()}
          </button>
        ))}
      </div>
    </div>
  );
}

interface StepperProps {
  label: string;
  previous: string;
  next: string;
  onStep(step: 1 | -1): void;
}

function Stepper({ label, previous, next, onStep }: StepperProps) {
  return (
    <div className="month-stepper" data-steps>
      <IconButton label={previous} onClick={() => onStep(-1)}>
        <ChevronLeft size={16} />
      </IconButton>
      <strong aria-live="polite">{label}</strong>
      <IconButton label={next} onClick={() => onStep(1)}>
        <ChevronRight size={16} />
      </IconButton>
    </div>
  );
}

const STEPS: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -7,
  ArrowDown: 7,
};

function moveAmongDays(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  if (!step) return;
  event.preventDefault();
  const days = [...event.currentTarget.querySelectorAll('button')];
  days[days.indexOf(event.target as HTMLButtonElement) + step]?.focus();
}
