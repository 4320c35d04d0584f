import { handedIn } from '../core/handedIn';

/** Asks for a synchronisation soon; one for all who ask within a moment. */
export const synchroniseSoon = handedIn(() => {});

/** Shows what a long synchronisation has stored so far. The rest may take minutes, and waits for this. */
export const showPart = handedIn(async () => {});
