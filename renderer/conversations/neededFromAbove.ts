import { handedIn } from '../core/handedIn';

/** Asks for a synchronisation soon; one for all who ask within a moment. */
export const synchroniseSoon = handedIn(() => {});
