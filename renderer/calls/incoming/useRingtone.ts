import { useEffect } from 'react';
import { ringtoneService } from './ringtoneService';

/** Sounds for the call with this id, for each anew. */
export function useRingtone(callSessionId: string | null | undefined): void {
  useEffect(() => {
    if (!callSessionId) return;
    ringtoneService.start();
    const silence = () => ringtoneService.stop();
    // Also comes when the close button only hides the window: there would be nothing to stop it with.
    addEventListener('beforeunload', silence);
    return () => {
      removeEventListener('beforeunload', silence);
      silence();
    };
  }, [callSessionId]);
}
