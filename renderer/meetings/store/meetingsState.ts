import type { StoreApi } from 'zustand';
import type {
  MeetingDraft,
  MeetingJoin,
  MeetingLanguages,
  MeetingRange,
  MeetingRecord,
  MeetingRsvp,
} from '../../core/meetings';

export type CalendarView = 'day' | 'week' | 'list';

export interface MeetingsState {
  /** In the order of their starts. */
  meetings: MeetingRecord[];
  isLoading: boolean;
  /** A meeting is being created or changed. */
  isSaving: boolean;
  /** The code of the last failure. "LOAD_STALE": these are the meetings this computer remembers. */
  error: string | null;
  /** The calendar's: at noon, so that it is the same day after a flight. */
  selectedDate: number;
  /** The same while the calendar is there for a meeting just made, and not because somebody looks there. */
  plannedDate: number | null;
  view: CalendarView;
  /** The id of a meeting just made here: the calendar begins at its hour when it is opened next. */
  newestId: string | null;
  /** The meetings are kept by this window alone. */
  isMock: boolean;

  /** No action rejects. What failed is in `error`. */
  loadMeetings(range?: MeetingRange): Promise<void>;
  createMeeting(draft: MeetingDraft): Promise<MeetingRecord | null>;
  createInstantMeeting(
    title: string,
    languages: MeetingLanguages,
  ): Promise<{ meeting: MeetingRecord; join: MeetingJoin } | null>;
  /** Answers what the service told about it: without people, when those couldn't be read. */
  updateMeeting(id: string, changes: Partial<MeetingDraft>): Promise<MeetingRecord | null>;
  /** Like the next one, shows at once and is taken back when the service refuses. */
  rescheduleMeeting(id: string, startsAt: number, endsAt: number): Promise<boolean>;
  setRsvp(id: string, rsvp: MeetingRsvp): Promise<boolean>;
  cancelMeeting(id: string): Promise<boolean>;
  regeneratePasscode(id: string): Promise<boolean>;
  getMeetingById(id: string): MeetingRecord | undefined;
  /** Asks the service; null when it has none of that id, nothing when it couldn't be asked. */
  fetchMeeting(id: string): Promise<MeetingRecord | null | undefined>;
  /** All that the person has, whenever they are; none when the service couldn't be asked. */
  fetchAllMeetings(): Promise<MeetingRecord[]>;

  setSelectedDate(date: number): void;
  setView(view: CalendarView): void;
  clearError(): void;
  setupSocketListeners(): () => void;
}

export type SetMeetings = StoreApi<MeetingsState>['setState'];
export type GetMeetings = StoreApi<MeetingsState>['getState'];
