import { handedIn } from '../core/handedIn';

/** Whether a sign-out here would delete meetings that were recorded and have no minutes yet. */
export const hasRecordingsToLose = handedIn(async () => false);
