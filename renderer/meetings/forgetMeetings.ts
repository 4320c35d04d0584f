import { storage } from '../core/storage';
import { forgetMeetingsStore } from './store';

/** The recordings that the person took off the list of minutes. */
const hiddenActas = {
  olvidarTodo() {
    storage.removeItem('actas:ocultas');
  },
};

/** The next person has meetings of their own. */
export function forgetMeetings(): void {
  forgetMeetingsStore();
  hiddenActas.olvidarTodo();
}
