/*
 * Gives a component one drag for its whole life, which reads the options of the latest render
 * through a ref and renders again when the draft changes.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type CalendarDraft, type CalendarDragOptions, createCalendarDrag } from './calendarDrag';

/** The functions it gives are always the same ones. */
export function useCalendarDrag(options: CalendarDragOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const [draft, setDraft] = useState<CalendarDraft>();
  const [drag] = useState(() => createCalendarDrag(() => latest.current, setDraft));
  // Unmounting in the middle of a drag takes its window listeners away.
  useEffect(() => () => drag.dispose(), [drag]);
  return { draft, drag };
}
