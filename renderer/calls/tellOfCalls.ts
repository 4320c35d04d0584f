import type { StoreApi } from 'zustand';
import { MicrophoneArbiter } from '../core/sound';

/** For all who else hear the person: a call runs for them before it has a window. */
export function tellOfCalls<State>(
  store: Pick<StoreApi<State>, 'subscribe'>,
  isInCall: (state: State) => boolean,
): void {
  let end: (() => void) | undefined;
  store.subscribe((state) => {
    if (isInCall(state)) end ??= MicrophoneArbiter.begin('call');
    else {
      end?.();
      end = undefined;
    }
  });
}
