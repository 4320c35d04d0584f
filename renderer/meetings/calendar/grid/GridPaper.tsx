import { memo } from 'react';
import { cachedDateTimeFormat, formatTimeHM } from '../../../core/times';
import { atMinuteOfDay } from '../../dates';
import type { NowClock } from '../useNowClock';
import { HOUR_HEIGHT_PX, MINUTE_HEIGHT_PX } from './gridSizes';

const HOURS = Array.from({ length: 24 }, (_, hour) => hour);
/** A label this close to that of the present time gives way to it. */
const HIDDEN_BESIDE_NOW_MINUTES = 15;

interface HourRowsProps {
  locale: string;
  /** Absent while today isn't among the days. */
  nowMinute: number | undefined;
}

export const HourRows = memo(({ locale, nowMinute }: HourRowsProps) => {
  const labels = hourLabels(locale);
  const isBesideNow = (hour: number) =>
    nowMinute !== undefined && Math.abs(hour * 60 - nowMinute) < HIDDEN_BESIDE_NOW_MINUTES;
  return HOURS.map((hour) => (
    <div key={hour} className="hour-row" style={{ top: hour * HOUR_HEIGHT_PX }}>
      {!isBesideNow(hour) && <span>{inTwoLines(labels[hour] ?? '')}</span>}
    </div>
  ));
});

/** The line of the present time, and its label beside the hours. */
export function NowLine(props: {
  now: NowClock;
  dayIndex: number;
  dayCount: number;
  locale: string;
}) {
  const { now, dayIndex, dayCount, locale } = props;
  const top = now.minute * MINUTE_HEIGHT_PX;
  return (
    <div aria-hidden="true" className="now-line" style={{ top }}>
      <span>{inTwoLines(formatTimeHM(now.timestamp, locale))}</span>
      <i style={{ left: `${(dayIndex * 100) / dayCount}%`, width: `${100 / dayCount}%` }} />
    </div>
  );
}

/** On a day without a change of the clocks. */
function hourLabels(locale: string): string[] {
  const format = cachedDateTimeFormat(locale, { hour: '2-digit', minute: '2-digit' });
  const day = new Date(2000, 0, 3).getTime();
  return HOURS.map((hour) => format.format(atMinuteOfDay(day, hour * 60)));
}

/** Where the clock has twelve hours, its half of the day doesn't fit beside them. */
function inTwoLines(label: string): string {
  return label.replace(/\s/, '\n');
}
