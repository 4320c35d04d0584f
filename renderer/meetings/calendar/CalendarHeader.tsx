import { Calendar, ChevronDown, ChevronLeft, ChevronRight, Hash, Plus, Video } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge, Button, type ButtonProps, IconButton } from '../../core/ui';
import { addDays, dayAfter, formatLongDate } from '../dates';
import { SegmentedButton } from '../SegmentedButton';
import { type CalendarView, MeetingsStore } from '../store';
import { MonthPickerPopover } from './MonthPickerPopover';
import { formatRangeLabel } from './months';
import { LIST_RANGE_DAYS } from './shownDays';
import { useRoomForTitle } from './useRoomForTitle';
import './CalendarHeader.css';

const VIEWS = ['day', 'week', 'list'] as const;
const STEP_DAYS: Record<CalendarView, number> = { day: 1, week: 7, list: LIST_RANGE_DAYS };

interface CalendarHeaderProps {
  days: number[];
  isStarting: boolean;
  onToday(): void;
  onJoinByCode(): void;
  onMeetNow(): void;
  onNew(): void;
}

/** Which days are shown and how, and the ways to a meeting. */
export function CalendarHeader(props: CalendarHeaderProps) {
  const { days, isStarting, onToday, onJoinByCode, onMeetNow, onNew } = props;
  const { t, i18n } = useTranslation();
  const selectedDate = MeetingsStore((state) => state.selectedDate);
  const view = MeetingsStore((state) => state.view);
  const isMock = MeetingsStore((state) => state.isMock);
  const { setSelectedDate, setView } = MeetingsStore.getState();
  const step = (direction: 1 | -1) =>
    setSelectedDate(dayAfter(selectedDate, direction * STEP_DAYS[view]));
  const header = useRoomForTitle([i18n.language, view, selectedDate].join());
  return (
    <header ref={header} className="calendar-header">
      <IconButton data-steps label={t('meetings.calendar.previous')} onClick={() => step(-1)}>
        <ChevronLeft size={18} />
      </IconButton>
      <IconButton data-steps label={t('meetings.calendar.next')} onClick={() => step(1)}>
        <ChevronRight size={18} />
      </IconButton>
      <Button variant="ghost" size="sm" onClick={onToday}>
        {t('meetings.today')}
      </Button>
      <RangeButton days={days} />
      {isMock && <Badge variant="warning">{t('meetings.mockBadge')}</Badge>}
      <div className="segments calendar-views">
        {VIEWS.map((one) => (
          <SegmentedButton key={one} active={one === view} onClick={() => setView(one)}>
            {t(`meetings.view.${one}`)}
          </SegmentedButton>
        ))}
      </div>
      <CalendarAction
        icon={<Hash size={16} />}
        label={t('meetings.actions.joinByCode')}
        onClick={onJoinByCode}
      />
      <CalendarAction
        icon={<Video size={16} />}
        label={t('meetings.actions.meetNow')}
        isLoading={isStarting}
        onClick={onMeetNow}
      />
      <CalendarAction
        variant="primary"
        icon={<Plus size={16} />}
        label={t('meetings.actions.new')}
        onClick={onNew}
      />
    </header>
  );
}

/** The days shown; opens a month to choose others. */
function RangeButton({ days }: { days: number[] }) {
  const { i18n } = useTranslation();
  const selectedDate = MeetingsStore((state) => state.selectedDate);
  const view = MeetingsStore((state) => state.view);
  const meetings = MeetingsStore((state) => state.meetings);
  const [isPicking, setIsPicking] = useState(false);
  const [first = 0, last = first] = [days[0], days.at(-1)];
  const label =
    view === 'day'
      ? formatLongDate(selectedDate, i18n.language)
      : formatRangeLabel(
          first,
          view === 'list' ? addDays(last, LIST_RANGE_DAYS) : last,
          i18n.language,
        );
  return (
    <div className="calendar-range">
      <h1>
        <button
          type="button"
          title={label}
          aria-haspopup="dialog"
          aria-expanded={isPicking}
          onClick={() => setIsPicking(!isPicking)}
        >
          <Calendar size={16} />
          <span>{label}</span>
          <ChevronDown size={16} />
        </button>
      </h1>
      {isPicking && (
        <MonthPickerPopover
          selectedDate={selectedDate}
          meetings={meetings}
          onSelectDate={MeetingsStore.getState().setSelectedDate}
          onClose={() => setIsPicking(false)}
        />
      )}
    </div>
  );
}

/** Without its words where they would cut the title. */
function CalendarAction(props: ButtonProps & { icon: ReactNode; label: string }) {
  const { icon, label, ...rest } = props;
  return (
    <Button
      variant="outline"
      size="sm"
      title={label}
      aria-label={label}
      className="calendar-action"
      {...rest}
    >
      {icon}
      <span>{label}</span>
    </Button>
  );
}
