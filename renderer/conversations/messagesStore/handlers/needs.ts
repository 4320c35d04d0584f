import type { GetState, SetState } from '../messagesState';
import type { createCatchingUp } from './catchingUp';

/** What the listeners of the messaging socket work on. */
export interface HandlerNeeds {
  get: GetState;
  set: SetState;
  catchUp: ReturnType<typeof createCatchingUp>['catchUp'];
}
