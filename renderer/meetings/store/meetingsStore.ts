import { create } from 'zustand';
import { MeetingsApi } from '../../core/meetings';
import { serviceNow } from '../../core/times';
import { MeetingsService } from '../../store';
import { noonOf } from '../dates';
import { createChanges } from './changes';
import { forgetChoices } from './choices';
import { createLoading, forgetLoad } from './loading';
import type { MeetingsState } from './meetingsState';
import { createSaving } from './saving';
import { listenToMeetings } from './socketNotices';

// Every window with meetings loads this file before it shows anything.
const { isMock } = MeetingsService.start(new MeetingsApi());

const EMPTY = {
  meetings: [],
  isLoading: false,
  isSaving: false,
  error: null,
  newestId: null,
  plannedDate: null,
};

/** The meetings that the window's screens show. */
export const MeetingsStore = create<MeetingsState>()((set, get) => ({
  ...EMPTY,
  selectedDate: noonOf(serviceNow()),
  view: 'week',
  isMock,
  ...createLoading(set, get),
  ...createSaving(set, get),
  ...createChanges(set, get),
  setSelectedDate: (date) => set({ selectedDate: noonOf(date), plannedDate: null }),
  setView: (view) => set({ view }),
  clearError: () => set({ error: null }),
  setupSocketListeners: () => listenToMeetings(set, get),
}));

/** The next person has meetings of their own, and waits for nothing that this one began. */
export function forgetMeetingsStore(): void {
  forgetLoad();
  forgetChoices();
  MeetingsStore.setState({ ...EMPTY, selectedDate: noonOf(serviceNow()) });
}
