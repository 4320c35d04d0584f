import { handedIn } from '../../core/handedIn';

/** From now on a call has the microphone, until its window closes. */
export const onCallBegins = handedIn(() => {});
