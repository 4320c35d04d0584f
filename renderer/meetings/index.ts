import { create } from 'zustand';
import { storage } from '../core/storage';

/** Empty until somebody fills it. */
export const MeetingsStore = create(() => ({
  meetings: [] as unknown[],
  error: null as string | null,
  setupSocketListeners: () => () => {},
}));

/** The recordings that the person took off the list of minutes. */
const hiddenActas = {
  olvidarTodo() {
    storage.removeItem('actas:ocultas');
  },
};

/** The next person has meetings of their own. */
export function forgetMeetings(): void {
  MeetingsStore.setState({ meetings: [], error: null });
  hiddenActas.olvidarTodo();
}
