import { useLayoutEffect } from 'react';
import { noonOf } from '../dates';
import { MeetingsStore } from '../store';

/** As the calendar last knew it; at first it shows today. */
let lastShown = MeetingsStore.getState().selectedDate;

/** Whoever looked at today finds today again, after weeks in the tray and in another time zone, too. */
export function useTodayKept(today: number): void {
  useLayoutEffect(() => {
    const { selectedDate, setSelectedDate } = MeetingsStore.getState();
    if (selectedDate === lastShown) setSelectedDate(today);
    lastShown = noonOf(today);
  }, [today]);
}
