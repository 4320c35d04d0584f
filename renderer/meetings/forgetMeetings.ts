import { forgetRecordings } from './recordings';
import { forgetMeetingsStore } from './store';

/** The next person has meetings of their own. */
export function forgetMeetings(): void {
  forgetMeetingsStore();
  forgetRecordings();
}
