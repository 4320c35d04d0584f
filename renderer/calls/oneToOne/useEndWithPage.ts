import { endCallWhileLeaving } from '../api';
import { callStore, otherPersonOf } from './callStore';
import { useWhenPageGoes } from './useWhenPageGoes';

/** Whoever closes the window of a running call hangs up. */
export function useEndWithPage(): void {
  useWhenPageGoes(() => {
    const call = callStore.getState();
    const otherPerson = otherPersonOf(call);
    const isRunning = ['ringing', 'connecting', 'connected'].includes(call.callState);
    if (isRunning && call.callSessionId && otherPerson) {
      endCallWhileLeaving(call.callSessionId, otherPerson);
    }
  });
}
