import { useEffect } from 'react';
import { endCallWhileLeaving } from '../api';
import { callStore, otherPersonOf } from './callStore';

/** Whoever closes the window of a running call hangs up. */
export function useEndWithPage(): void {
  useEffect(() => {
    const end = () => {
      const call = callStore.getState();
      const otherPerson = otherPersonOf(call);
      const isRunning = ['ringing', 'connecting', 'connected'].includes(call.callState);
      if (isRunning && call.callSessionId && otherPerson) {
        endCallWhileLeaving(call.callSessionId, otherPerson);
      }
    };
    window.addEventListener('pagehide', end);
    return () => window.removeEventListener('pagehide', end);
  }, []);
}
