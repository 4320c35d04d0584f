import { handedIn } from '../core/handedIn';

/** Asks for a synchronisation soon; one for all who ask within a moment. */
export const synchroniseSoon = handedIn(() => {});

/** Hears that a part of a long synchronisation is stored, and can be shown while the rest is on its way. */
export const onPartStored = handedIn(() => {});
