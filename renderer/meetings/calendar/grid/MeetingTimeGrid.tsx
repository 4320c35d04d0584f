import { type KeyboardEvent, useCallback, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../../core/meetings';
import { classNames } from '../../../core/ui';
import { atMinuteOfDay } from '../../dates';
import type { NowClock } from '../useNowClock';
import { AllDayBand } from './AllDayBand';
import { CalendarDraftBlock } from './CalendarDraftBlock';
import type { CalendarDraft } from './calendarDrag';
import {
  drawnTimes,
  movedTimes,
  replaceMeetingTimes,
  resizedTimes,
  steppedTimes,
  stretchedTimes,
} from './draggedTimes';
import { HourRows, NowLine } from './GridPaper';
import { GRID_HEIGHT_PX, MINUTE_HEIGHT_PX } from './gridSizes';
import { type DayBlock, layoutDayBlocks, splitAllDay } from './layoutDayBlocks';
import { type BlockActions, type BlockRoom, MeetingBlock } from './MeetingBlock';
import { clamp, SNAP_MINUTES } from './minutes';
import { useCalendarDrag } from './useCalendarDrag';
import { useFirstScroll } from './useFirstScroll';
import { useWidth } from './useWidth';
import './MeetingTimeGrid.css';

interface MeetingTimeGridProps {
  /** One, or the seven of a week. */
  days: number[];
  now: NowClock;
  /** Those that touch the days. */
  meetings: MeetingRecord[];
  isLoaded: boolean;
  /** Grows each time that the person asks for the present time. */
  nowRequests: number;
  /** Of a meeting just made, which must be in sight. */
  newestId: string | null;
  currentUserId: string | undefined;
  onOpen(meeting: MeetingRecord): void;
  onJoin(meeting: MeetingRecord): void;
  onReschedule(meeting: MeetingRecord, startsAt: number, endsAt: number): void;
  onCreateAt(startsAt: number, endsAt: number): void;
}

/** The meetings at their hours. Their organizer moves and stretches them, and draws new ones. */
export function MeetingTimeGrid(props: MeetingTimeGridProps) {
  const { days, now, meetings, isLoaded, nowRequests, newestId, currentUserId } = props;
  const { onOpen, onJoin, onReschedule, onCreateAt } = props;
  const { t, i18n } = useTranslation();
  const locale = i18n.language;
  const columns = useRef<HTMLDivElement>(null);
  const { timed, allDay, long } = useMemo(() => splitAllDay(meetings), [meetings]);

  const isEditable = useCallback(
    ({ status, organizerUserId }: MeetingRecord) =>
      status !== 'cancelled' && Boolean(currentUserId) && organizerUserId === currentUserId,
    [currentUserId],
  );
  /** Meanwhile it may have gone, or have been cancelled. */
  const withEditable = (id: string, change: (meeting: MeetingRecord) => void) => {
    const meeting = meetings.find((one) => one.id === id);
    if (meeting && isEditable(meeting)) change(meeting);
  };
  const dayAt = (columnIndex: number) => days[columnIndex] ?? now.todayStart;

  const { draft, drag } = useCalendarDrag({
    rangeFromHour: 0,
    minuteHeight: MINUTE_HEIGHT_PX,
    getGridTop: () => columns.current?.getBoundingClientRect().top ?? 0,
    getColumnAt(x) {
      const area = columns.current?.getBoundingClientRect();
      if (!area?.width) return 0;
      const column = Math.floor(((x - area.left) / area.width) * days.length);
      return clamp(column, 0, days.length - 1);
    },
    onMoveCommit: (id, startMinute, columnIndex) =>
      withEditable(id, (meeting) => {
        const { startsAt, endsAt } = movedTimes(meeting, dayAt(columnIndex), startMinute);
        onReschedule(meeting, startsAt, endsAt);
      }),
    onResizeCommit: (id, durationMinutes) =>
      withEditable(id, (meeting) => {
        const { startsAt, endsAt } = resizedTimes(meeting.startsAt, durationMinutes);
        onReschedule(meeting, startsAt, endsAt);
      }),
    onCreateCommit(startMinute, durationMinutes, columnIndex) {
      const range = { startMinute, durationMinutes };
      const { startsAt, endsAt } = drawnTimes(dayAt(columnIndex), range);
      onCreateAt(startsAt, endsAt);
    },
  });

  const actions = useMemo<BlockActions>(
    () => ({
      open: onOpen,
      join: onJoin,
      beginMove: (press, block, dayIndex) => drag.beginMove(press, draggedPart(block, dayIndex)),
      beginResize: (press, block, dayIndex) =>
        drag.beginResize(press, draggedPart(block, dayIndex)),
      consumeDidDrag: drag.consumeDidDrag,
      adjust(key, block) {
        const step = keyStep(key);
        const adjusted = key.shiftKey ? stretchedTimes : steppedTimes;
        const times = step && adjusted(block, step);
        if (times) onReschedule(block.meeting, times.startsAt, times.endsAt);
      },
    }),
    [drag, onOpen, onJoin, onReschedule],
  );

  const isChanging = draft !== undefined && draft.kind !== 'create';
  const shown = useMemo(
    () => (isChanging ? withDraft(timed, draft, days) : timed),
    [timed, isChanging, draft, days],
  );
  const blocks = useMemo(() => days.map((day) => layoutDayBlocks(shown, day)), [days, shown]);
  const starts = blocks.flat().map(({ startMinute }) => startMinute);
  const newest = blocks.flat().find(({ meeting }) => meeting.id === newestId);
  const isEmpty = starts.length === 0;
  const todayIndex = days.indexOf(now.todayStart);
  const isToday = todayIndex >= 0;
  const scroller = useFirstScroll({
    firstDay: days[0],
    firstMinute: isEmpty ? undefined : (newest?.startMinute ?? Math.min(...starts)),
    nowMinute: now.minute,
    isOnlyToday: isToday && days.length === 1 && !newest,
    isLoaded,
    isDragging: draft !== undefined,
    nowRequests,
  });
  const width = useWidth(columns);
  const texts = useMemo(
    () => ({
      join: t('meetings.actions.join'),
      resizeHint: t('meetings.agenda.resizeHint'),
      hintOf: (title: string) => t('meetings.agenda.blockHint', { title }),
    }),
    [t],
  );

  return (
    <div className="time-grid">
      {allDay.length + long.length > 0 && (
        <AllDayBand days={days} meetings={allDay} long={long} onOpen={onOpen} />
      )}
      <div ref={scroller} className="time-grid-scroll">
        <div className="time-grid-hours" style={{ height: GRID_HEIGHT_PX }}>
          <HourRows locale={locale} nowMinute={isToday ? now.minute : undefined} />
          <div ref={columns} className="time-grid-columns">
            {days.map((day) => (
              <div
                key={day}
                className={classNames('time-grid-day', day === now.todayStart && 'time-grid-today')}
              />
            ))}
            {/* biome-ignore lint/a11y: the screen's head has a button that does the same. */}
            <div
              className="time-grid-paper"
              onPointerDown={drag.beginCreate}
              onClick={({ nativeEvent }) => drag.createByTap(nativeEvent as PointerEvent)}
            />
            {blocks.map((ofDay, dayIndex) =>
              ofDay.map((block) => (
                <MeetingBlock
                  key={`${block.meeting.id} ${days[dayIndex]}`}
                  {...block}
                  dayIndex={dayIndex}
                  dayCount={days.length}
                  room={roomOf(width / days.length / block.columnCount)}
                  texts={texts}
                  locale={locale}
                  isEditable={isEditable(block.meeting) && !block.continuesFromPreviousDay}
                  isDragged={isChanging && draft.meetingId === block.meeting.id}
                  now={now.timestamp}
                  actions={actions}
                />
              )),
            )}
            {draft?.kind === 'create' && (
              <CalendarDraftBlock
                range={draft}
                day={dayAt(draft.columnIndex)}
                dayIndex={draft.columnIndex}
                dayCount={days.length}
              />
            )}
          </div>
          {isToday && (
            <NowLine now={now} dayIndex={todayIndex} dayCount={days.length} locale={locale} />
          )}
        </div>
      </div>
      {isEmpty && !draft && (
        <p className="time-grid-empty">
          {t(days.length > 1 ? 'meetings.emptyWeekHint' : 'meetings.emptyDayHint')}
        </p>
      )}
    </div>
  );
}

/** Of a block with its gap, in pixels. */
function roomOf(width: number): BlockRoom {
  if (width < 20) return 'bare';
  if (width < 35) return 'thin';
  if (width < 57) return 'slim';
  return width < 122 ? 'narrow' : 'wide';
}

function draggedPart({ meeting, startMinute, durationMinutes }: DayBlock, columnIndex: number) {
  return { meetingId: meeting.id, startMinute, durationMinutes, columnIndex };
}

function withDraft(meetings: MeetingRecord[], draft: CalendarDraft, days: number[]) {
  const { meetingId = '', startMinute, durationMinutes, columnIndex } = draft;
  const startsAt = atMinuteOfDay(days[columnIndex] ?? 0, startMinute);
  const endsAt = startsAt + durationMinutes * 60_000;
  return replaceMeetingTimes(meetings, meetingId, { startsAt, endsAt });
}

/** Alt and the arrows move a meeting, with Shift they stretch it. */
function keyStep(key: KeyboardEvent): number | undefined {
  if (!key.altKey || (key.key !== 'ArrowUp' && key.key !== 'ArrowDown')) return undefined;
  key.preventDefault();
  return key.key === 'ArrowUp' ? -SNAP_MINUTES : SNAP_MINUTES;
}
