import { handedIn } from '../core/handedIn';

/** Asks for a synchronisation soon; one for all who ask within a moment. */
export const synchroniseSoon = handedIn(() => {});

/** Shows a part of a long synchronisation, while nothing is stored. The rest may take minutes. */
export const showPart = handedIn(async () => {});
