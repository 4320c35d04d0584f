import type { GetState, SetState } from '../messagesState';

/** What the listeners of the messaging socket work on. */
export interface HandlerNeeds {
  get: GetState;
  set: SetState;
  /** Of many messages that come at once, the open conversation counts as read once. */
  readOpenSoon(): void;
}
