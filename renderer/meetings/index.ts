import { create } from 'zustand';
import { storage } from '../core/storage';

/** Empty until somebody fills it. */
export const MeetingsStore = create(() => ({
  meetings: [] as unknown[],
  error: null as string | null,
  setupSocketListeners: () => () => {},
}));

/** The recordings that the person took off the list of minutes. */
export const hiddenActas = {
  olvidarTodo() {
    storage.removeItem('actas:ocultas');
  },
};

export const actasJobsStore = { olvidarTodo() {} };
