import { useEffect, useState } from 'react';
import { addListeners, messagingSocketService } from '../../core/sockets';
import { type CalendarView, MeetingsStore } from '../store';
import { rangeToLoad } from './shownDays';

/**
 * Loads the meetings of the days shown; again at every connection, since nobody told of their changes
 * meanwhile. Answers whether they have come, or can't.
 */
export function useLoadedDays(view: CalendarView, first: number, last: number): boolean {
  const key = `${view} ${first} ${last}`;
  const [loadedKey, setLoadedKey] = useState<string>();
  useEffect(() => {
    let isLatest = true;
    const load = async () => {
      await MeetingsStore.getState().loadMeetings(rangeToLoad(view, first, last));
      if (isLatest) setLoadedKey(key);
    };
    void load();
    const stopListening = addListeners(messagingSocketService, { connect: load });
    return () => {
      isLatest = false;
      stopListening();
    };
  }, [key, view, first, last]);
  return loadedKey === key;
}
