import type { GetState, SetState } from '../messagesState';

/** What the listeners of the messaging socket work on. */
export interface HandlerNeeds {
  get: GetState;
  set: SetState;
}
